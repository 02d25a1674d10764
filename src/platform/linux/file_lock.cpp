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

}  // namespace platform
