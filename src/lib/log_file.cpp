/*
 * Appends log records to one file and empties it when the next line would not fit. open() starts
 * from the size that the file already has, and write() counts on from there under the mutex.
 */
#include "lib/log_file.h"

#include "base/files.h"
#include "base/times.h"

namespace lib {

namespace {

constexpr uintmax_t kMostBytes = 1'000'000;

std::string as_line(const logging::Record& record) {
  const std::string now = times::rfc3339_seconds(times::now());
  return fmt::format("[{}][{}][{}][{}] {}\n", now.substr(0, 10), now.substr(11, 8), record.target,
                     logging::name(record.level), record.message);
}

}  // namespace

Result<std::shared_ptr<LogFile>> LogFile::open(const std::filesystem::path& folder) {
  TRY(files::create_private_folder(folder));
  std::shared_ptr<LogFile> log(new LogFile(folder / "quelvane.log"));
  log->file_.open(log->path_, std::ios::app | std::ios::binary);
  if (!log->file_) return error::io(errno);
  std::error_code ignored;
  log->size_ = std::filesystem::file_size(log->path_, ignored);
  return log;
}

void LogFile::write(const logging::Record& record) {
  const std::string line = as_line(record);
  const std::lock_guard lock(mutex_);
  // With 999,950 bytes in the file a line of 50 still fits, and one of 51 begins anew. An empty
  // file is not emptied again for a line that is too long by itself.
  if (size_ > 0 && size_ + line.size() > kMostBytes) {
    file_.close();
    file_.open(path_, std::ios::trunc | std::ios::binary);
    size_ = 0;
  }
  file_ << line << std::flush;
  size_ += line.size();
}

}  // namespace lib
