#include "platform/mounts.h"

#include <algorithm>
#include <array>
#include <glib.h>
#include <sys/statvfs.h>

#include "base/files.h"
#include "base/locked.h"
#include "platform/linux/folder_places.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

/// File systems of what is packed once and never written to.
constexpr std::array<std::string_view, 6> kImages = {"squashfs", "iso9660", "udf",
                                                     "erofs",    "cramfs",  "romfs"};

bool lies_in_any(const Mount& mount, const std::set<std::string>& folders) {
  return std::ranges::any_of(folders,
                             [&](const auto& in) { return files::lies_in(mount.point.native(), in); });
}

/// Those that can't be looked into.
std::set<std::string> silent_among(const std::vector<std::string>& points) {
  static Locked<FolderPlaces> places;
  const auto held = places.lock_anyway();
  for (const std::string& point : points) held->ask(point);
  std::set<std::string> silent;
  for (const std::string& point : points) {
    if (!held->find(point)) silent.insert(point);
  }
  return silent;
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

Result<MountPoints> mount_points(const std::vector<std::string>& folders) {
  const auto is_near = [&](const Mount& mount) {
    const std::string& point = mount.point.native();
    return std::ranges::any_of(folders, [&](const std::string& folder) {
      return files::lies_in(point, folder) || files::lies_in(folder, point);
    });
  };
  const std::vector<Mount> mounts = TRY(read_mounts());
  std::vector<std::string> asked;
  for (const Mount& mount : mounts) {
    // Whoever enters "autofs" has something mounted: that is not for us to do every few seconds.
    const bool is_asked = has_disk(mount) && may_fall_silent(mount) && mount.kind != "autofs";
    if (is_asked && is_near(mount) && !holds_home(mount)) asked.push_back(mount.point);
  }
  const std::set<std::string> silent = silent_among(asked);
  MountPoints found;
  for (const Mount& mount : mounts) {
    // Whatever is mounted below a silent one can't be reached either.
    const bool is_silent = lies_in_any(mount, silent);
    if (has_disk(mount)) (is_silent ? found.silent : found.with_disk).insert(mount.point);
    if ((is_silent || !has_disk(mount)) && !holds_home(mount)) found.without_disk.insert(mount.point);
  }
  return found;
}

bool is_distant(const std::filesystem::path& path) {
  constexpr std::chrono::seconds kKnownFor{2};
  struct Known {
    /// Those in question, and what covers them or lies below.
    std::vector<Mount> mounts;
    std::chrono::steady_clock::time_point outdated;
  };
  static Locked<Known> known;
  const auto held = known.lock_anyway();
  if (std::chrono::steady_clock::now() >= held->outdated) {
    held->mounts = read_mounts().value_or({});
    std::set<std::string> distant;
    for (const Mount& mount : held->mounts) {
      if (may_fall_silent(mount) && !holds_home(mount)) distant.insert(mount.point);
    }
    std::erase_if(held->mounts, [&](const Mount& mount) { return !lies_in_any(mount, distant); });
    held->outdated = std::chrono::steady_clock::now() + kKnownFor;
  }
  const Mount* const mount = mount_of(held->mounts, path);
  return mount != nullptr && may_fall_silent(*mount);
}

std::vector<Drive> drives(const std::filesystem::path& root) {
  const std::set<std::string> elsewhere = mount_points().value_or({}).without_disk;
  std::vector<Drive> found;
  std::set<std::string> seen;
  for (const Mount& mount : read_mounts(root).value_or({})) {
    if (elsewhere.contains(mount.point) || !is_drive(mount) || !seen.insert(mount.device).second) continue;
    if (const auto space = space_of(mount.point)) found.push_back({mount.point, *space});
  }
  return found;
}

std::optional<Space> drive_space(const std::filesystem::path& path) {
  const std::vector<Mount> mounts = read_mounts().value_or({});
  const Mount* mount = mount_of(mounts, path);
  if (mount == nullptr || !has_disk(*mount)) return std::nullopt;
  if (lies_in_any(*mount, mount_points({path}).value_or({}).silent)) return std::nullopt;
  return space_of(mount->point);
}

}  // namespace platform
