#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/result.h"

/// What is mounted where.
namespace platform {

/// The folders in which the system mounts the drives that this person plugs in.
std::vector<std::filesystem::path> media_folders();

/// What is mounted directly in one of these folders, but for drives that were pulled out. Asks the system
/// alone and never a drive, which may not answer. An Io error when the system doesn't tell. Tests bring a
/// `root` of their own.
Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders,
                                                  const std::filesystem::path& root = "/");

/// Where something is mounted. Nobody is asked but the system's own table, so nothing here ever waits.
struct MountPoints {
  /// On disks of this computer.
  std::set<std::string> here;
  /// Where another computer or some program has to answer, and may keep whoever looks waiting for ever, and
  /// the system's views of itself. Whoever goes through folders leaves out those that lie below.
  std::set<std::string> elsewhere;
};
/// As it was last known, should the system not tell.
MountPoints mount_points();

/// Where a path leads: its links are followed only as long as they lie on this computer, since whoever reads
/// one elsewhere may wait for ever. What isn't there stays as it is.
std::filesystem::path real_place(const std::filesystem::path& path);

/// Whether what lies at this path is among the `elsewhere`. Follows no links: one on the way to a silent
/// folder would be missed, and whoever then looks there may hang for ever.
bool is_real_place_distant(const std::filesystem::path& real_place);
/// The same of any path, wherever its links lead.
bool leads_elsewhere(const std::filesystem::path& path);
/// Which of the `elsewhere` that is: a number that no other mount has while this one is there, not even a
/// later one in its place. Empty for what lies on this computer.
std::string mount_elsewhere(const std::filesystem::path& path);
/// Where that is mounted on which a path lies; empty when the system doesn't tell.
std::filesystem::path mount_point_of(const std::filesystem::path& path);
/// Of an open file or folder, whatever its path leads to by now.
bool is_distant(const OpenFile& file);

/// Room on a drive, in bytes.
struct Space {
  uint64_t total = 0;
  /// For this person: what the system keeps for itself counts as used.
  uint64_t free = 0;
  uint64_t used() const { return total > free ? total - free : 0; }
};

struct Drive {
  std::filesystem::path mounted_at;
  Space space;
};
/// The drive of the system and this computer's other ones, each once. No images, which are always full, and
/// nothing that doesn't answer. Tests bring the system's list in a `root` of their own.
std::vector<Drive> drives(const std::filesystem::path& root = "/");

/// The room where this path lies. Nothing when that is no disk of this computer, or can't be told.
std::optional<Space> drive_space(const std::filesystem::path& path);

}  // namespace platform
