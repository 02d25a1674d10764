#include "platform/linux/mount_table.h"

#include <algorithm>
#include <array>
#include <glib.h>
#include <sstream>

#include "base/files.h"

namespace platform {

namespace {

/// File systems. "autofs" is none of them: it stands for local disks too until somebody enters it.
constexpr std::array<std::string_view, 18> kWithoutDisk = {
    "proc",           "sysfs",     "nfs",           "nfs4",        "cifs",
    "smb3",           "smbfs",     "afs",           "ceph",        "lustre",
    "beegfs",         "coda",      "fuse.sshfs",    "fuse.rclone", "fuse.gvfsd-fuse",
    "fuse.glusterfs", "fuse.s3fs", "fuse.curlftpfs"};

/// These lie on no device of their own, but the system answers for them itself.
constexpr std::array<std::string_view, 5> kOfTheSystem = {"btrfs", "overlay", "ramfs", "tmpfs", "zfs"};

/// Blanks and the like stand there as a backslash and three octal digits.
std::string unescape(std::string_view text) {
  const auto is_octal = [](char c) { return c >= '0' && c <= '7'; };
  std::string plain;
  while (!text.empty()) {
    if (text.size() >= 4 && text[0] == '\\' && std::ranges::all_of(text.substr(1, 3), is_octal)) {
      plain += static_cast<char>((text[1] - '0') * 64 + (text[2] - '0') * 8 + (text[3] - '0'));
      text.remove_prefix(4);
    } else {
      plain += text[0];
      text.remove_prefix(1);
    }
  }
  return plain;
}

}  // namespace

bool has_disk(const Mount& mount) {
  return std::ranges::find(kWithoutDisk, mount.kind) == std::end(kWithoutDisk);
}

bool may_fall_silent(const Mount& mount) {
  const bool is_of_system = std::ranges::find(kOfTheSystem, mount.kind) != std::end(kOfTheSystem);
  return !has_disk(mount) || (mount.device.starts_with("0:") && !is_of_system);
}

bool holds_home(const Mount& mount) { return files::lies_in(g_get_home_dir(), mount.point.native()); }

Result<std::vector<Mount>> read_mounts(const std::filesystem::path& root) {
  constexpr uint64_t kMostRead = 16 * 1024 * 1024;
  std::istringstream lines(TRY(files::read(root / "proc/self/mountinfo", kMostRead)));
  std::vector<Mount> mounts;
  for (std::string line; std::getline(lines, line);) {
    // "36 35 98:0 / /media/anna/STICK rw,noatime shared:1 - vfat /dev/sdb1 rw"
    std::istringstream words(line);
    std::string id, parent, device, top, point, word, kind, source;
    words >> id >> parent >> device >> top >> point;
    while (words >> word && word != "-") {
    }
    words >> kind >> source;
    mounts.push_back({std::move(id), unescape(point), std::move(device), std::move(kind), unescape(source)});
  }
  return mounts;
}

const Mount* mount_of(const std::vector<Mount>& mounts, const std::filesystem::path& path) {
  const Mount* nearest = nullptr;
  for (const Mount& mount : mounts) {
    if (!files::lies_in(path.native(), mount.point.native())) continue;
    // Of two at one place, the later one covers the other.
    if (nearest == nullptr || mount.point.native().size() >= nearest->point.native().size()) nearest = &mount;
  }
  return nearest;
}

}  // namespace platform
