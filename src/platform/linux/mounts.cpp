#include "platform/mounts.h"

#include <algorithm>
#include <array>
#include <glib.h>
#include <sys/statvfs.h>

#include "base/files.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

/// File systems. "autofs" is none of them: it stands for local disks too until somebody enters it.
constexpr std::array<std::string_view, 18> kWithoutDisk = {
    "proc",           "sysfs",     "nfs",           "nfs4",        "cifs",
    "smb3",           "smbfs",     "afs",           "ceph",        "lustre",
    "beegfs",         "coda",      "fuse.sshfs",    "fuse.rclone", "fuse.gvfsd-fuse",
    "fuse.glusterfs", "fuse.s3fs", "fuse.curlftpfs"};

/// File systems of what is packed once and never written to.
constexpr std::array<std::string_view, 6> kImages = {"squashfs", "iso9660", "udf",
                                                     "erofs",    "cramfs",  "romfs"};

bool has_disk(const Mount& mount) {
  return std::ranges::find(kWithoutDisk, mount.kind) == std::end(kWithoutDisk);
}

/// Volumes of ZFS have names such as "tank/home" in place of a device, and their snapshots
/// "tank/home@monday".
bool is_zfs_volume(const Mount& mount) {
  return mount.kind == "zfs" && mount.source.find('@') == std::string::npos;
}

bool is_drive(const Mount& mount) {
  if (mount.point == "/") return true;
  std::error_code unreadable;
  return (mount.source.starts_with("/dev/") || is_zfs_volume(mount)) &&
         std::ranges::find(kImages, mount.kind) == std::end(kImages) &&
         std::filesystem::is_directory(mount.point, unreadable);
}

/// A drive that was pulled out stays mounted until somebody tidies up. What lies on no device of its own has
/// a 0 in front.
bool is_pulled_out(const Mount& mount, const std::filesystem::path& root) {
  const std::filesystem::path devices = root / "sys/dev/block";
  std::error_code unreadable;
  return !mount.device.starts_with("0:") && std::filesystem::exists(devices, unreadable) &&
         !std::filesystem::exists(devices / mount.device, unreadable);
}

std::optional<Space> space_of(const std::filesystem::path& mounted_at) {
  struct statvfs found {};
  if (::statvfs(mounted_at.c_str(), &found) != 0) return std::nullopt;
  return Space{.total = found.f_blocks * found.f_frsize, .free = found.f_bavail * found.f_frsize};
}

}  // namespace

std::vector<std::filesystem::path> media_folders() {
  const std::filesystem::path user = g_get_user_name();
  return {"/media" / user, "/run/media" / user};
}

Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders,
                                                  const std::filesystem::path& root) {
  std::set<std::filesystem::path> found;
  for (const Mount& mount : TRY(read_mounts(root))) {
    const bool is_there = std::ranges::find(folders, mount.point.parent_path()) != folders.end();
    if (is_there && !is_pulled_out(mount, root)) found.insert(mount.point);
  }
  return found;
}

Result<MountPoints> mount_points() {
  const std::string_view home = g_get_home_dir();
  MountPoints found;
  for (const Mount& mount : TRY(read_mounts())) {
    if (has_disk(mount)) found.with_disk.insert(mount.point);
    else if (!files::lies_in(home, mount.point.native())) found.without_disk.insert(mount.point);
  }
  return found;
}

std::vector<Drive> drives(const std::filesystem::path& root) {
  std::vector<Drive> found;
  std::set<std::string> seen;
  for (const Mount& mount : read_mounts(root).value_or({})) {
    if (!is_drive(mount) || !seen.insert(mount.device).second) continue;
    if (const auto space = space_of(mount.point)) found.push_back({mount.point, *space});
  }
  return found;
}

std::optional<Space> drive_space(const std::filesystem::path& path) {
  const std::vector<Mount> mounts = read_mounts().value_or({});
  const Mount* mount = mount_of(mounts, path);
  if (mount == nullptr || !has_disk(*mount)) return std::nullopt;
  return space_of(mount->point);
}

}  // namespace platform
