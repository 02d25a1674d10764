#include "platform/mounts.h"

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

struct Mount {
  std::filesystem::path point;
  /// The file system's, such as "ext4".
  std::string kind;
};

Result<std::vector<Mount>> read_mounts() {
  constexpr uint64_t kMostRead = 16 * 1024 * 1024;
  std::istringstream lines(TRY(files::read("/proc/self/mountinfo", kMostRead)));
  std::vector<Mount> mounts;
  for (std::string line; std::getline(lines, line);) {
    // "36 35 98:0 / /media/anna/STICK rw,noatime shared:1 - vfat /dev/sdb1 rw"
    std::istringstream words(line);
    std::string id, parent, device, root, point, word, kind;
    words >> id >> parent >> device >> root >> point;
    while (words >> word && word != "-") {
    }
    words >> kind;
    mounts.push_back({unescape(point), std::move(kind)});
  }
  return mounts;
}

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
