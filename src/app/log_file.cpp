/*
 * Appends log records to one file of bounded size. Opening learns the file's size, and writing
 * keeps that count up to date under the mutex, reopening a deleted file and emptying a full one
 * before the line goes out.
 */
#include "app/log_file.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/text.h"
#include "base/times.h"

namespace app {

namespace {

// The limit itself is allowed: at 999,950 bytes a line of 50 still fits, while one of 51 empties
// the file first.
constexpr off_t kMostBytes = 1'000'000;

std::string as_line(const logging::Record& record) {
  const std::string now = times::rfc3339_seconds(times::now());
  // The name of a file may hold line breaks, and must not pass for records of its own, nor steer the terminal
  // that shows them.
  std::string message = text::valid_utf8(record.message);
  // Without the cast, bytes of non-ASCII letters would be negative where char is signed, and would
  // be blanked too.
  std::replace_if(
      message.begin(), message.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
  // In the RFC 3339 text, characters 0 to 9 are the date and 11 to 18 the time.
  return fmt::format("[{}][{}][{}][{}] {}\n", now.substr(0, 10), now.substr(11, 8), record.target,
                     logging::name(record.level), message);
}

}  // namespace

Result<std::shared_ptr<LogFile>> LogFile::open(const std::filesystem::path& folder) {
  TRY(files::create_private_folder(folder));
  auto log = std::shared_ptr<LogFile>(new LogFile(folder / "quelvane.log"));
  TRY(log->open());
  return log;
}

Result<> LogFile::open() {
  // O_APPEND puts each write at the current end, so after a truncation the next line starts at
  // offset 0.
  OpenFile file = TRY(files::opened(::open(path_.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0666)));
  const off_t size = ::lseek(file.number(), 0, SEEK_END);
  if (size < 0) return error::io(errno);
  file_ = std::move(file);
  size_ = size;
  return {};
}

void LogFile::write(const logging::Record& record) {
  const std::string line = as_line(record);
  const std::lock_guard lock(mutex_);
  struct stat found {};
  // An unlinked file still accepts writes through its descriptor, so only the link count shows
  // that it is gone.
  const bool was_deleted = ::fstat(file_.number(), &found) == 0 && found.st_nlink == 0;
  // Runs with the mutex held, so open() must not lock it. If reopening fails, the old file and
  // size stay.
  if (was_deleted && files::create_private_folder(path_.parent_path()).ok()) open().ignore();
  const auto length = static_cast<off_t>(line.size());
  if (size_ > 0 && size_ + length > kMostBytes && ::ftruncate(file_.number(), 0) == 0) size_ = 0;
  const ssize_t written = ::write(file_.number(), line.data(), line.size());
  if (written > 0) size_ += written;
}

}  // namespace app
