/*
 * Tells on which mount a path lies, whether that is elsewhere, and which drives there are. The
 * mount table is consulted before a path is touched, because a call into a silent mount may block
 * for ever. `mounts_in` and `drives` read the table of a given root anew, the others share the one
 * from `current_mounts`. Questions about arbitrary paths go through `real_place` first, while
 * `is_real_place_distant` and `drive_space` look up the path as it is written.
 */
#include "platform/mounts.h"

#include <algorithm>
#include <array>
#include <deque>
#include <fcntl.h>
#include <glib.h>
#include <sys/stat.h>
#include <sys/statvfs.h>

#include "platform/answering.h"
#include "platform/linux/mount_table.h"

namespace platform {

namespace {

/// File systems of what is packed once and never written to.
constexpr std::array<std::string_view, 6> kImages = {"squashfs", "iso9660", "udf",
                                                     "erofs",    "cramfs",  "romfs"};

/// Volumes of ZFS have names such as "tank/home" in place of a device, and their snapshots
/// "tank/home@monday".
bool is_zfs_volume(const Mount& mount) {
  return mount.kind == "zfs" && mount.source.find('@') == std::string::npos;
}

// The root counts whatever its source is, an overlay for example. The last test drops what is
// mounted over a single file. It asks the file system itself, so callers must rule out mounts that
// are elsewhere beforehand.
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
  // For device "8:17" this looks for sys/dev/block/8:17. Without that folder nothing can be told,
  // and no drive counts as pulled out.
  const std::filesystem::path devices = root / "sys/dev/block";
  std::error_code unreadable;
  return !mount.device.starts_with("0:") && std::filesystem::exists(devices, unreadable) &&
         !std::filesystem::exists(devices / mount.device, unreadable);
}

/// Empty when it can't be told.
std::string mount_id(int folder, const char* path) {
  struct statx found {};
  // With an empty path the open file itself is asked about. The second flag lets the system answer
  // from what it already knows, without asking a server.
  constexpr int kAskNobody = AT_EMPTY_PATH | AT_STATX_DONT_SYNC;
  const bool is_told = ::statx(folder, path, kAskNobody, STATX_MNT_ID, &found) == 0;
  return is_told ? std::to_string(found.stx_mnt_id) : "";
}

std::optional<Space> space_of(const std::filesystem::path& mounted_at) {
  struct statvfs found {};
  if (::statvfs(mounted_at.c_str(), &found) != 0) return std::nullopt;
  // `f_bavail` leaves out the blocks reserved for the administrator, so a drive can have 0 free
  // before all of its total is used.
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
    // Only what is mounted directly in one of the folders: for /media/anna that is
    // /media/anna/STICK, but not /media/anna/STICK/inner.
    const bool is_there = std::ranges::find(folders, mount.point.parent_path()) != folders.end();
    if (is_there && !is_pulled_out(mount, root)) found.insert(mount.point);
  }
  return found;
}

MountPoints mount_points() { return mount_points(*current_mounts()); }

// Each point ends up in just one of the two sets, the one that fits the last mount there.
MountPoints mount_points(const Mounts& mounts) {
  MountPoints found;
  for (const Mount& mount : mounts) {
    // Of two at one place, the later one covers the other.
    found.here.erase(mount.point);
    found.elsewhere.erase(mount.point);
    (mount.is_elsewhere ? found.elsewhere : found.here).insert(mount.point);
  }
  return found;
}

bool is_real_place_distant(const std::filesystem::path& real_place) {
  // Must be held as long as `mount` is used, which points into it: another thread may have the
  // table replaced meanwhile.
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place);
  return mount != nullptr && mount->is_elsewhere;
}

bool is_distant(const OpenFile& file) {
  // A file whose mount can't be told counts as distant, and so does one whose mount is missing
  // from the table, unless it is the mount of the root.
  const std::string id = mount_id(file.number(), "");
  const auto mounts = current_mounts();
  const auto mount = std::ranges::find(*mounts, id, &Mount::id);
  // The root itself is not in the table of a program that was locked into a folder.
  return mount == mounts->end() ? id.empty() || id != mount_id(AT_FDCWD, "/") : mount->is_elsewhere;
}

// Follows links name by name, so that each step can be checked against the mounts before the disk
// is asked. If /home/anna/link leads to "../bob", its two names go to the front of `rest`: ".."
// turns /home/anna into /home, and "bob" gives /home/bob. An absolute target begins with "/",
// which sets `at` back to the root.
std::filesystem::path real_place(const std::filesystem::path& path) {
  constexpr int kMostLinks = 40;
  std::error_code unknown;
  const std::filesystem::path whole = std::filesystem::absolute(path, unknown);
  std::filesystem::path at = "/";
  std::deque<std::filesystem::path> rest(whole.begin(), whole.end());
  for (int links = 0; !rest.empty();) {
    const std::filesystem::path name = std::move(rest.front());
    rest.pop_front();
    if (name == "..") at = at.parent_path();
    if (name.empty() || name == "." || name == "..") continue;
    const std::filesystem::path next = at / name;
    std::error_code is_no_link;
    std::filesystem::path target;
    const auto mounts = current_mounts();
    const Mount* const mount = mount_of(*mounts, next);
    // A mount point is itself no link. Below a mount that is elsewhere nothing is asked, and below
    // one that may fall silent only if it answers; otherwise the names are taken as they stand.
    const bool may_be_link =
        mount == nullptr || (!mount->is_elsewhere && mount->point != next &&
                             (!mount->may_fall_silent || answers(mount->point, std::chrono::seconds(1))));
    // After 40 links the remaining names are taken as they stand, which ends a ring of links. What
    // is missing or no link leaves `target` empty, so paths that don't exist yet work too.
    if (links < kMostLinks && may_be_link) target = std::filesystem::read_symlink(next, is_no_link);
    if (target.empty()) {
      at = next;
      continue;
    }
    ++links;
    rest.insert(rest.begin(), target.begin(), target.end());
  }
  return at;
}

bool leads_elsewhere(const std::filesystem::path& path) { return !mount_elsewhere(path).empty(); }

std::string mount_elsewhere(const std::filesystem::path& path) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place(path));
  return mount != nullptr && mount->is_elsewhere ? mount->id : "";
}

std::filesystem::path mount_point_of(const std::filesystem::path& path) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, real_place(path));
  return mount != nullptr ? mount->point : "";
}

std::vector<Drive> drives(const std::filesystem::path& root) {
  std::vector<Drive> found;
  std::set<std::string> seen;
  for (const Mount& mount : read_mounts(root).value_or({})) {
    // The order matters: `is_drive` touches the mount point, so distant ones must drop out before
    // it. A device is noted as seen only once a mount of it qualifies, or an unsuitable mount
    // would hide a later suitable one.
    if (mount.is_elsewhere || !is_drive(mount) || !seen.insert(mount.device).second) continue;
    if (const auto space = space_of(mount.point)) found.push_back({mount.point, *space});
  }
  return found;
}

std::optional<Space> drive_space(const std::filesystem::path& path) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, path);
  if (mount == nullptr || mount->is_elsewhere) return std::nullopt;
  return space_of(mount->point);
}

}  // namespace platform
