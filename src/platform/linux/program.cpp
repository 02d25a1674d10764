#include "platform/program.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/accounts.h"
#include "platform/build_id.h"
#include "platform/files_apart.h"
#include "platform/linux/running_file.h"

namespace platform {

namespace {

std::vector<char*> as_argv(std::vector<std::string>& words) {
  std::vector<char*> argv;
  for (std::string& word : words) argv.push_back(word.data());
  argv.push_back(nullptr);
  return argv;
}

Result<> start(const std::string& program, const std::vector<std::string>& arguments) {
  std::vector<std::string> words = {program};
  words.insert(words.end(), arguments.begin(), arguments.end());
  const std::vector<char*> argv = as_argv(words);

  int ends[2];
  if (::pipe2(ends, O_CLOEXEC) != 0) return error::io(errno);
  const OpenFile reading(ends[0]);
  OpenFile writing(ends[1]);
  // The program becomes a grandchild, so that the system and not we must wait for its end. Between fork and
  // exec only plain system calls are safe.
  const pid_t child = ::fork();
  if (child < 0) return error::io(errno);
  if (child == 0) {
    ::setsid();
    const pid_t grandchild = ::fork();
    if (grandchild == 0) {
      ::signal(SIGPIPE, SIG_DFL);  // the window's library ignores it, and that would be inherited
      ::execvp(argv[0], argv.data());
    }
    if (grandchild <= 0) {
      const int why = errno;
      [[maybe_unused]] const ssize_t told = ::write(writing.number(), &why, sizeof why);
    }
    ::_exit(0);
  }
  writing = OpenFile();
  while (::waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
  }
  int why = 0;
  // A successful exec closes the pipe without a word.
  if (::read(reading.number(), &why, sizeof why) == sizeof why) return error::io(why);
  return {};
}

/// What is inherited, such as the standard streams, may be in use by whoever started us.
void shut_down_own_connections() {
  for (const auto& entry : FolderEntries("/proc/self/fd")) {
    const int number = std::atoi(entry.path().filename().c_str());
    if ((::fcntl(number, F_GETFD) & FD_CLOEXEC) != 0) ::shutdown(number, SHUT_RDWR);  // fails for other files
  }
}

}  // namespace

Result<std::filesystem::path> running_file(const std::filesystem::path& link) {
  std::error_code failure;
  std::string path = std::filesystem::read_symlink(link, failure);
  if (failure) return error::io(failure.value());
  // After an update the running file is gone, and the new one stands in its place.
  constexpr std::string_view kGone = " (deleted)";
  if (path.ends_with(kGone)) path.resize(path.size() - kGone.size());
  return std::filesystem::path(path);
}

Result<std::filesystem::path> program_file() { return running_file("/proc/self/exe"); }

std::filesystem::path file_of_running_build() {
  const std::filesystem::path running = "/proc/self/exe";
  const Result<std::filesystem::path> file = program_file();
  if (!file.ok()) return running;
  // After an update by this account the program starts anew, so this is none.
  const Result<files::Facts> facts = files::facts(*file);
  if (facts.ok() && facts->owner == own_account()) return *file;
  const std::string there = build_id_of(*file);
  return there.empty() || there == build_id() ? *file : running;
}

Result<> launch(const std::string& program, const std::vector<std::string>& arguments) {
  return files_apart::answer_of([&] { return start(program, arguments); });
}

Result<> relaunch() {
  std::vector<std::string> words = {TRY(program_file()).string()};
  ::execv(words.front().c_str(), as_argv(words).data());
  return error::io(errno);
}

void end_process(int exit_code) {
  shut_down_own_connections();
  ::_exit(exit_code);
}

}  // namespace platform
