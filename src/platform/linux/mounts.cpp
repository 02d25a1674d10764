#include "platform/mounts.h"

#include <algorithm>
#include <array>
#include <glib.h>

#include "platform/linux/mount_table.h"

namespace platform {

namespace {

/// File systems. "autofs" is none of them: it stands for local disks too until somebody enters it.
constexpr std::array<std::string_view, 18> kWithoutDisk = {
    "proc",           "sysfs",     "nfs",           "nfs4",        "cifs",
    "smb3",           "smbfs",     "afs",           "ceph",        "lustre",
    "beegfs",         "coda",      "fuse.sshfs",    "fuse.rclone", "fuse.gvfsd-fuse",
    "fuse.glusterfs", "fuse.s3fs", "fuse.curlftpfs"};

bool has_disk(const Mount& mount) {
  return std::ranges::find(kWithoutDisk, mount.kind) == std::end(kWithoutDisk);
}

}  // namespace

std::vector<std::filesystem::path> media_folders() {
  const std::filesystem::path user = g_get_user_name();
  return {"/media" / user, "/run/media" / user};
}

Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders) {
  std::set<std::filesystem::path> found;
  for (const Mount& mount : TRY(read_mounts())) {
    if (std::ranges::find(folders, mount.point.parent_path()) != folders.end()) found.insert(mount.point);
  }
  return found;
}

Result<std::set<std::string>> mounts_without_disk() {
  const std::filesystem::path home = g_get_home_dir();
  const auto holds_home = [&](const std::filesystem::path& folder) {
    return std::ranges::mismatch(folder, home).in1 == folder.end();
  };
  std::set<std::string> found;
  for (const Mount& mount : TRY(read_mounts())) {
    if (!has_disk(mount) && !holds_home(mount.point)) found.insert(mount.point);
  }
  return found;
}

Result<std::set<std::string>> mounts_of_disks() {
  std::set<std::string> found;
  for (const Mount& mount : TRY(read_mounts())) {
    if (has_disk(mount)) found.insert(mount.point);
  }
  return found;
}

}  // namespace platform
