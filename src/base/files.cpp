#include "base/files.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/ids.h"

OpenFile::~OpenFile() {
  if (number_ >= 0) ::close(number_);
}

namespace files {

namespace {

Result<> write_all(int file, std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = ::write(file, content.data(), content.size());
    if (written < 0 && errno != EINTR) return error::io(errno);
    if (written > 0) content.remove_prefix(static_cast<std::size_t>(written));
  }
  return {};
}

Result<> write_new(const std::filesystem::path& path, std::string_view content) {
  const OpenFile file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
  if (file.number() < 0) return error::io(errno);
  TRY(write_all(file.number(), content));
  if (::fsync(file.number()) != 0) return error::io(errno);
  return {};
}

/// Makes a rename inside the folder last beyond a power cut.
Result<> flush_folder(const std::filesystem::path& folder) {
  const OpenFile opened(::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (opened.number() < 0 || ::fsync(opened.number()) != 0) return error::io(errno);
  return {};
}

}  // namespace

Result<> replace(const std::filesystem::path& path, std::string_view content) {
  std::filesystem::path fresh = path;
  fresh += "." + ids::uuid().substr(0, 8) + ".new";
  Result<> written = write_new(fresh, content);
  if (written.ok() && ::rename(fresh.c_str(), path.c_str()) != 0) written = error::io(errno);
  if (!written.ok()) {
    ::unlink(fresh.c_str());
    return written;
  }
  return flush_folder(path.parent_path());
}

Result<std::string> read(const std::filesystem::path& path, uint64_t limit) {
  const OpenFile file = TRY(open_regular(path));
  std::string content;
  char piece[64 * 1024];
  for (;;) {
    const ssize_t count = ::read(file.number(), piece, sizeof piece);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return error::io(errno);
    if (count == 0) return content;
    content.append(piece, static_cast<std::size_t>(count));
    if (content.size() > limit) return error::io(EFBIG);
  }
}

Result<OpenFile> open_regular(const std::filesystem::path& path, Links links) {
  const int no_follow = links == Links::Refuse ? O_NOFOLLOW : 0;
  OpenFile file(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC | no_follow));
  if (file.number() < 0) return error::io(errno);
  struct stat facts {};
  if (::fstat(file.number(), &facts) != 0) return error::io(errno);
  if (S_ISDIR(facts.st_mode)) return error::io(EISDIR);
  if (!S_ISREG(facts.st_mode)) return error::io(EINVAL);
  return file;
}

Result<> create_private_folder(const std::filesystem::path& path) {
  std::error_code failure;
  std::filesystem::create_directories(path, failure);
  if (failure) return error::io(failure.value());
  std::filesystem::permissions(path, std::filesystem::perms::owner_all, failure);
  if (failure) return error::io(failure.value());
  return {};
}

}  // namespace files
