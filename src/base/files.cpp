/*
 * Wraps the system's file calls so that failures come back as Results built from errno, and builds
 * on them writes that survive a crash. A descriptor travels inside an OpenFile, which closes it at
 * the end; openers that must have a regular file pass theirs through if_regular() as well. The
 * writers that survive a crash keep one order: create under a name ending in .new, write, flush
 * the content, rename to the final name, flush the folder. remove_unfinished() clears what an
 * interrupted run of these steps left behind.
 */
#include "base/files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "base/folder_entries.h"
#include "base/ids.h"

OpenFile::~OpenFile() {
  // An object that was moved from holds -1, so a number is closed once, by its last owner.
  if (number_ >= 0) ::close(number_);
}

void OpenFile::let_go() const {
  // The number stays theirs: given back, it might soon stand for another file.
  const OpenFile nothing(::open("/dev/null", O_RDONLY | O_CLOEXEC));
  // dup3 changes what the number stands for in one step, so another thread's next read on it meets
  // the end of /dev/null. The copy stays open when `nothing` closes its own number, and needs
  // O_CLOEXEC again because a copy does not take that flag over.
  if (number_ >= 0 && nothing.number() >= 0) ::dup3(nothing.number(), number_, O_CLOEXEC);
}

namespace files {

namespace {

/// Disks know times beyond a count of nanoseconds. Those become the nearest that can be read back.
times::Time time_of(const timespec& at) {
  using namespace std::chrono;
  // 64 bits of nanoseconds reach from 1677 into 2262. Clamping while the value still counts
  // seconds, to whole years inside that range, keeps the sum below from overflowing.
  constexpr sys_seconds kFirst = sys_days(1678y / 1 / 1);
  constexpr sys_seconds kLast = sys_days(2262y / 1 / 1) - 1s;
  return std::clamp(sys_seconds(seconds(at.tv_sec)), kFirst, kLast) + nanoseconds(at.tv_nsec);
}

Facts facts_of(const struct stat& found) {
  constexpr uint64_t kBlock = 512;  // whatever the file system's own blocks are
  const auto size = static_cast<uint64_t>(found.st_size);
  // A file of 100 bytes in 8 blocks of 512 takes 4096 on the disk, and min() brings that down to
  // 100; one of 1 MiB with the same 8 blocks has holes and stays at 4096.
  return {size,
          {std::min(size, static_cast<uint64_t>(found.st_blocks) * kBlock)},
          time_of(found.st_mtim),
          time_of(found.st_ctim),
          found.st_mode & 07777,
          found.st_uid,
          found.st_nlink,
          {found.st_dev, found.st_ino},
          S_ISREG(found.st_mode)};
}

Result<OpenFile> open_folder(const std::filesystem::path& folder) {
  // parent_path() of a bare name such as "notes.txt" is empty and means the current folder.
  return opened(::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

}  // namespace

bool lies_in(std::string_view path, std::string_view folder) {
  // The root alone ends in a slash itself; the test below would look for a second one behind it.
  if (folder == "/") return path.starts_with('/');
  // The character behind the prefix decides: "/data/ab" begins with "/data/a" but goes on with
  // 'b', so it lies elsewhere. Comparing the sizes first keeps the index in range.
  return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

Result<Facts> facts(const OpenFile& file) {
  struct stat found {};
  if (::fstat(file.number(), &found) != 0) return error::io(errno);
  return facts_of(found);
}

Result<Facts> facts(const std::filesystem::path& path, Links links) {
  struct stat found {};
  const int failed = links == Links::Follow ? ::stat(path.c_str(), &found) : ::lstat(path.c_str(), &found);
  if (failed != 0) return error::io(errno);
  return facts_of(found);
}

bool exists(const std::filesystem::path& path) { return facts(path, Links::Refuse).ok(); }

// Must follow the system call directly, since any other call in between could change errno.
Result<OpenFile> opened(int number) {
  if (number < 0) return error::io(errno);
  return OpenFile(number);
}

Result<OpenFile> create_new(const std::filesystem::path& path) {
  // O_EXCL makes the check and the creation one step, and even a link that leads nowhere counts as
  // a name in use.
  return opened(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
}

Result<> write_new(const std::filesystem::path& path, std::string_view content) {
  const OpenFile file = TRY(create_new(path));
  TRY(write_all(file, content));
  return flush(file);
}

Result<std::size_t> read_piece(const OpenFile& file, std::span<char> piece) {
  std::size_t filled = 0;
  // read() may give less than it was asked for, so this goes on until the piece is full or 0 marks
  // the end. An interrupted call (EINTR) just goes round again with `filled` unchanged.
  while (filled < piece.size()) {
    const ssize_t count = ::read(file.number(), piece.data() + filled, piece.size() - filled);
    if (count < 0 && errno != EINTR) return error::io(errno);
    if (count == 0) break;
    if (count > 0) filled += static_cast<std::size_t>(count);
  }
  return filled;
}

Result<std::size_t> read_piece_at(const OpenFile& file, uint64_t offset, std::span<char> piece) {
  std::size_t filled = 0;
  while (filled < piece.size()) {
    // pread() does not move the file's position, so the offset has to advance by what is filled
    // already.
    const auto at = static_cast<off_t>(offset + filled);
    const ssize_t count = ::pread(file.number(), piece.data() + filled, piece.size() - filled, at);
    if (count < 0 && errno != EINTR) return error::io(errno);
    if (count == 0) break;
    if (count > 0) filled += static_cast<std::size_t>(count);
  }
  return filled;
}

Result<> write_all(const OpenFile& file, std::string_view content) {
  // write() may take only a part. If it takes 4 bytes of 10, the view shrinks to the other 6 and
  // the next round begins there.
  while (!content.empty()) {
    const ssize_t written = ::write(file.number(), content.data(), content.size());
    if (written < 0 && errno != EINTR) return error::io(errno);
    if (written > 0) content.remove_prefix(static_cast<std::size_t>(written));
  }
  return {};
}

Result<> set_mode(const OpenFile& file, uint32_t mode) {
  if (::fchmod(file.number(), static_cast<mode_t>(mode)) != 0) return error::io(errno);
  return {};
}

Result<> set_modified(const OpenFile& file, times::Time modified) {
  // floor keeps `rest` from being negative, which a timespec does not allow: half a second before
  // 1970 becomes second -1 and 500000000 nanoseconds.
  const auto seconds = std::chrono::floor<std::chrono::seconds>(modified.time_since_epoch());
  const auto rest = modified.time_since_epoch() - seconds;
  // The first entry is the time of last access, which stays as it is.
  const timespec times[] = {{0, UTIME_OMIT},
                            {static_cast<time_t>(seconds.count()), static_cast<long>(rest.count())}};
  if (::futimens(file.number(), times) != 0) return error::io(errno);
  return {};
}

Result<> flush(const OpenFile& file) {
  if (::fsync(file.number()) != 0) return error::io(errno);
  return {};
}

Result<> flush_folder(const std::filesystem::path& folder) { return flush(TRY(open_folder(folder))); }

Result<> flush_disk_of(const std::filesystem::path& folder) {
  if (::syncfs(TRY(open_folder(folder)).number()) != 0) return error::io(errno);
  return {};
}

bool is_gone(const AppError& failure) {
  return failure.system_error == ENOENT || failure.system_error == ENOTDIR;
}

bool may_pass(const AppError& failure) {
  // EIO is also in the lists of is_cut_off(), so one failure can get a yes from both; a caller
  // that asks both depends on the order.
  constexpr std::array kForNow = {EWOULDBLOCK, EMFILE, ENFILE, ENOMEM, EIO};
  return std::ranges::find(kForNow, failure.system_error) != kForNow.end();
}

bool is_cut_off(const AppError& failure) {
  constexpr std::array kByDisks = {EIO, ENXIO, ENODEV, EROFS};  // some turn read-only at once
  constexpr std::array kByOthers = {ENOTCONN, ECONNABORTED, ETIMEDOUT, ESTALE, EHOSTDOWN};
  return std::ranges::find(kByDisks, failure.system_error) != kByDisks.end() ||
         std::ranges::find(kByOthers, failure.system_error) != kByOthers.end();
}

Result<> replace(const std::filesystem::path& path, std::string_view content) {
  std::filesystem::path fresh = path;
  // "a.json" becomes for example "a.json.1f3c9a07.new". The random part keeps writers of one path
  // apart, and the same folder means the same file system, which rename() needs.
  fresh += "." + ids::uuid().substr(0, 8) + ".new";
  Result<> written = write_new(fresh, content);
  // write_new() has flushed by now. Renamed earlier, the path could show an empty or partial file
  // after a crash.
  if (written.ok()) written = files::rename(fresh, path);
  if (!written.ok()) {
    ::unlink(fresh.c_str());
    return written;
  }
  // The new name lasts only once the folder is flushed. A failure here is reported although the
  // new content already stands at the path.
  return flush_folder(path.parent_path());
}

Result<> create_together(const std::filesystem::path& folder,
                         const std::map<std::string, std::string>& contents) {
  // Holds the name that each file has at the moment: the one ending in .new, then the final one.
  // The clean-up relies on that.
  std::vector<std::filesystem::path> made;
  const auto create = [&]() -> Result<> {
    for (const auto& [name, content] : contents) {
      const std::filesystem::path fresh = folder / (name + ".new");
      const OpenFile file = TRY(create_new(fresh));
      // Noted before the write, so that a half-written file is removed too, but after the
      // creation, so that a file of somebody else is not.
      made.push_back(fresh);
      TRY(write_all(file, content));
    }
    // All content must be on the disk before the first file gets its final name.
    TRY(flush_disk_of(folder));
    for (std::filesystem::path& path : made) {
      std::filesystem::path final_path = path;
      // Takes off the last extension alone: "key.pem.new" becomes "key.pem".
      final_path.replace_extension();
      TRY(rename_new(path, final_path));
      path = std::move(final_path);
    }
    return flush_folder(folder);
  };
  Result<> created = create();
  // The renames come one after the other; if the third name is in use, the first two files go
  // again under their final names.
  if (!created.ok()) {
    for (const std::filesystem::path& path : made) ::unlink(path.c_str());
  }
  return created;
}

void remove_unfinished(const std::filesystem::path& folder) {
  std::vector<std::filesystem::path> unfinished;
  // Names are collected first, so that the folder does not change while it is being listed.
  for (const auto& entry : FolderEntries(folder)) {
    if (entry.path().extension() == ".new") unfinished.push_back(entry.path());
  }
  // Without files:: the argument's type would bring in std::filesystem::remove too, and the call
  // would be ambiguous.
  for (const std::filesystem::path& file : unfinished) files::remove(file).ignore();
}

Result<> rename(const std::filesystem::path& from, const std::filesystem::path& to) {
  if (::rename(from.c_str(), to.c_str()) != 0) return error::io(errno);
  return {};
}

// Tries three ways in turn. The first two refuse a name in use within the system call itself;
// link() gives the file both names until the old one is removed. The last looks first and then
// renames.
Result<> rename_new(const std::filesystem::path& from, const std::filesystem::path& to) {
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
  if (errno != EINVAL) return error::io(errno);  // not every disk can do this at once
  if (::link(from.c_str(), to.c_str()) == 0) return files::remove(from);
  // errno still belongs to link() here; exists() makes a system call of its own and has to come
  // second.
  if (errno == EEXIST || files::exists(to)) return error::io(EEXIST);
  return files::rename(from, to);  // some disks, such as USB sticks, know no second name for a file
}

Result<> exchange(const std::filesystem::path& a, const std::filesystem::path& b) {
  if (::renameat2(AT_FDCWD, a.c_str(), AT_FDCWD, b.c_str(), RENAME_EXCHANGE) != 0) return error::io(errno);
  return {};
}

Result<> remove(const std::filesystem::path& path) {
  if (::unlink(path.c_str()) != 0 && errno != ENOENT) return error::io(errno);
  return {};
}

Result<std::string> read(const std::filesystem::path& path, uint64_t limit) {
  const OpenFile file = TRY(open_regular(path));
  std::string content;
  char piece[64 * 1024];
  for (;;) {
    const std::size_t count = TRY(read_piece(file, piece));
    if (count == 0) return content;
    content.append(piece, count);
    // Counting what was really read also holds for a file that grows meanwhile. Exactly `limit`
    // bytes pass, and at most one piece too many is ever held.
    if (content.size() > limit) return error::io(EFBIG);
  }
}

namespace {

// Asks the open file and not its path, which may name something else by now. A refused file is
// closed on return, as the parameter owns it.
Result<OpenFile> if_regular(OpenFile file) {
  struct stat found {};
  if (::fstat(file.number(), &found) != 0) return error::io(errno);
  if (S_ISDIR(found.st_mode)) return error::io(EISDIR);
  if (!S_ISREG(found.st_mode)) return error::io(EINVAL);
  return file;
}

}  // namespace

Result<OpenFile> open_regular(const std::filesystem::path& path, Links links) {
  // The kind of file is known only after opening, so opening must do no harm: O_NONBLOCK does not
  // wait for a pipe's other end, and O_NOCTTY keeps a terminal from becoming the program's own.
  const int how = O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC | (links == Links::Refuse ? O_NOFOLLOW : 0);
  // That we read a file is no use of it, and noting the time would cost a write. Only its owner may ask so.
  int number = ::open(path.c_str(), how | O_NOATIME);
  if (number < 0 && errno == EPERM) number = ::open(path.c_str(), how);
  return if_regular(TRY(opened(number)));
}

Result<OpenFile> open_to_write_over(const std::filesystem::path& path) {
  // Without O_CREAT a missing file is a failure, and without O_TRUNC the content stays until
  // clear() is called.
  return if_regular(
      TRY(opened(::open(path.c_str(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC | O_NOFOLLOW))));
}

Result<> clear(const OpenFile& file) {
  // Cutting does not move the position: after 100 bytes, the next write would begin at byte 100
  // and leave zeros before it.
  if (::ftruncate(file.number(), 0) != 0 || ::lseek(file.number(), 0, SEEK_SET) != 0) return error::io(errno);
  return {};
}

Result<> create_folder(const std::filesystem::path& path) {
  std::error_code failure;
  std::filesystem::create_directories(path, failure);
  if (failure) return error::io(failure.value());
  return {};
}

Result<> create_private_folder(const std::filesystem::path& path) {
  TRY(create_folder(path));
  std::error_code failure;
  // Set afterwards, since a folder that was there keeps its old mode. Parents created on the way
  // are not changed.
  std::filesystem::permissions(path, std::filesystem::perms::owner_all, failure);
  if (failure) return error::io(failure.value());
  return {};
}

}  // namespace files
