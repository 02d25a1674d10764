#include "platform/read_ahead.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/uio.h>

namespace platform {

bool read_ahead(const OpenFile& file) {
  char first = 0;
  const iovec piece = {&first, 1};
  if (::preadv2(file.number(), &piece, 1, 0, RWF_NOWAIT) >= 0) return false;
  return ::posix_fadvise(file.number(), 0, 0, POSIX_FADV_WILLNEED) == 0;
}

std::size_t most_open_files() {
  rlimit limit{};
  return ::getrlimit(RLIMIT_NOFILE, &limit) == 0 ? limit.rlim_cur : 0;
}

}  // namespace platform
