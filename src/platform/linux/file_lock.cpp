#include "platform/file_lock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>

namespace platform {

Result<OpenFile> lock_file(const std::filesystem::path& path) {
  OpenFile file = TRY(files::opened(::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600)));
  while (::flock(file.number(), LOCK_EX) != 0) {
    if (errno != EINTR) return error::io(errno);
  }
  return file;
}

Result<> lock_byte(const OpenFile& file, uint64_t byte) {
  struct flock lock {};
  lock.l_type = F_WRLCK;
  lock.l_whence = SEEK_SET;
  lock.l_start = static_cast<off_t>(byte);
  lock.l_len = 1;
  // The older kind, F_SETLK, ends as soon as this process closes the file anywhere.
  if (::fcntl(file.number(), F_OFD_SETLK, &lock) != 0) return error::io(errno);
  return {};
}

}  // namespace platform
