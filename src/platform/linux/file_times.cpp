#include "platform/file_times.h"

#include <linux/magic.h>
#include <sys/vfs.h>

namespace platform {

bool has_times_of_change(const OpenFile& file) {
  struct statfs disk {};
  if (::fstatfs(file.number(), &disk) != 0) return false;
  const auto kind = static_cast<uint32_t>(disk.f_type);
  return kind != TMPFS_MAGIC && kind != RAMFS_MAGIC && kind != MSDOS_SUPER_MAGIC && kind != EXFAT_SUPER_MAGIC;
}

}  // namespace platform
