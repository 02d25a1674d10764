/*
 * Hands file calls to the kernel through `syscall`, unless a test has armed a failure or an action
 * for them. Calling the library's own wrappers here would lead back into these same functions.
 * Calls that change files share one countdown, and the action set by `interrupt` runs inside the
 * call that reaches its end. All switches hold for the whole process, so a test has to turn off
 * what it turned on.
 */
#include "file_steps.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

std::atomic<int> steps_left = -1;  // negative: nobody counts
std::function<void()> at_the_step;
std::atomic<bool> refuses_modes = false;
std::atomic<bool> is_full = false;
std::atomic<bool> loses_answer = false;

/// By its number on the disk; 0 for none.
std::atomic<ino_t> damaged_file = 0;

// With 2 in `steps_left`, two calls get false and the third true; the count is then negative and
// rests. If two threads meet at 0, one of them takes it, so the action runs once.
bool is_the_step() { return steps_left >= 0 && steps_left-- == 0; }

template <class... Arguments>
int change_files(long call, Arguments... arguments) {
  if (is_the_step()) at_the_step();
  const auto result = static_cast<int>(::syscall(call, arguments...));
  // Asked after the call, so the change is really made, and a flag set by the action of this step
  // still counts for it.
  if (!loses_answer.exchange(false)) return result;
  errno = EIO;
  return -1;
}

/// For those that need room on the disk.
template <class... Arguments>
int add_to_disk(long call, Arguments... arguments) {
  if (is_the_step()) at_the_step();
  if (!is_full) return static_cast<int>(::syscall(call, arguments...));
  errno = ENOSPC;
  return -1;
}

// Knows the file by its inode, so it is found under a new name too. A read from offset 4096 on
// goes through.
ssize_t read_from_disk(int file, void* bytes, size_t size, off_t offset) {
  constexpr off_t kSector = 4096;
  struct stat found {};
  const bool may_fail = damaged_file != 0 && offset < kSector;
  if (!may_fail || ::fstat(file, &found) != 0 || found.st_ino != damaged_file)
    return ::syscall(SYS_pread64, file, bytes, size, offset);
  errno = EIO;
  return -1;
}

}  // namespace

// These stand in for the system library's own functions in the whole test program.
extern "C" {

ssize_t write(int file, const void* bytes, size_t size) {
  if (!is_the_step()) return is_full ? add_to_disk(SYS_write) : ::syscall(SYS_write, file, bytes, size);
  // Of 10 bytes, 5 are on the disk when the action runs. The caller then gets 5, a short write,
  // and has to write the rest itself.
  const ssize_t half = ::syscall(SYS_write, file, bytes, size / 2);
  at_the_step();
  return half;
}
ssize_t pread(int file, void* bytes, size_t size, off_t offset) {
  return read_from_disk(file, bytes, size, offset);
}
ssize_t pread64(int file, void* bytes, size_t size, off64_t offset) {
  return read_from_disk(file, bytes, size, offset);
}
int fsync(int file) { return change_files(SYS_fsync, file); }
int rename(const char* from, const char* to) noexcept {
  return change_files(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0);
}
int renameat2(int from_folder, const char* from, int to_folder, const char* to, unsigned how) noexcept {
  return change_files(SYS_renameat2, from_folder, from, to_folder, to, how);
}
int link(const char* from, const char* to) noexcept {
  return add_to_disk(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0);
}
int unlink(const char* path) noexcept { return change_files(SYS_unlinkat, AT_FDCWD, path, 0); }
// Not counted as a step, so setting permission bits doesn't shift the numbers.
int fchmod(int file, mode_t mode) noexcept {
  if (!refuses_modes) return static_cast<int>(::syscall(SYS_fchmod, file, mode));
  errno = EPERM;
  return -1;
}
int mkdir(const char* path, mode_t mode) noexcept { return add_to_disk(SYS_mkdirat, AT_FDCWD, path, mode); }
int mkdirat(int folder, const char* path, mode_t mode) noexcept {
  return add_to_disk(SYS_mkdirat, folder, path, mode);
}

}  // extern "C"

namespace file_steps {

void interrupt(int step, std::function<void()> action) {
  // Stored before the count, or another thread could reach the step and run the previous action.
  at_the_step = std::move(action);
  steps_left = step;
}

void lose_answer(int step) { interrupt(step, lose_this_answer); }

void lose_this_answer() { loses_answer = true; }

void fill_disk(bool full) { is_full = full; }

void refuse_modes(bool refuse) { refuses_modes = refuse; }

void damage_first_sector(const std::filesystem::path& file) {
  struct stat found {};
  damaged_file = ::stat(file.c_str(), &found) == 0 ? found.st_ino : 0;
}

bool killed_at(int step, const std::function<void()>& work) {
  const pid_t child = ::fork();
  if (child == 0) {
    // Arms the child's own copy of the countdown; the parent's stays as it was. SIGKILL can't be
    // caught, so no destructor or buffer tidies up.
    interrupt(step, [] { ::raise(SIGKILL); });
    work();
    ::_exit(0);
  }
  int status = 0;
  EXPECT_EQ(::waitpid(child, &status, 0), child);
  const bool was_killed = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
  EXPECT_TRUE(was_killed || (WIFEXITED(status) && WEXITSTATUS(status) == 0));
  return was_killed;
}

}  // namespace file_steps
