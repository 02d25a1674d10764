/*
 * Judges whether a file's next change will show, and reads when a path was made; a failed call
 * counts as no or as nothing.
 */
#include "platform/file_times.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace platform {

bool shows_next_change(const OpenFile& file) {
  struct statfs disk {};
  if (::fstatfs(file.number(), &disk) != 0) return false;
  const auto kind = static_cast<uint32_t>(disk.f_type);
  const bool has_times =
      kind != TMPFS_MAGIC && kind != RAMFS_MAGIC && kind != MSDOS_SUPER_MAGIC && kind != EXFAT_SUPER_MAGIC;
  // A length of 0 reaches to the file's end; writing is started, not awaited.
  return has_times && ::sync_file_range(file.number(), 0, 0, SYNC_FILE_RANGE_WRITE) == 0;
}

std::optional<times::Time> created(const std::filesystem::path& path) {
  struct statx found {};
  const int result = ::statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BTIME, &found);
  // The call may succeed on a file system that keeps no such time.
  if (result != 0 || (found.stx_mask & STATX_BTIME) == 0) return std::nullopt;
  return times::Time(std::chrono::seconds(found.stx_btime.tv_sec) +
                     std::chrono::nanoseconds(found.stx_btime.tv_nsec));
}

}  // namespace platform
