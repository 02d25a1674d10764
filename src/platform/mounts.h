#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/result.h"

/// What is mounted where. An Io error when the system doesn't tell.
namespace platform {

/// The folders in which the system mounts the drives that this person plugs in.
std::vector<std::filesystem::path> media_folders();

/// What is mounted directly in one of these folders, but for drives that were pulled out. Asks the system
/// alone and never a drive, which may not answer. Tests bring a `root` of their own.
Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders,
                                                  const std::filesystem::path& root = "/");

struct MountPoints {
  std::set<std::string> with_disk;
  /// Other computers' folders, which may keep a reader waiting for ever, the system's views of itself, and
  /// what is silent. Not those that hold this person's home.
  std::set<std::string> without_disk;
  /// Would be with_disk, but some program or another computer has to answer for it, and doesn't now.
  std::set<std::string> silent;
  std::set<std::string> all_with_disk() const {
    std::set<std::string> all = with_disk;
    all.insert(silent.begin(), silent.end());
    return all;
  }
};
/// Only what is mounted in or around these folders is asked whether it answers; their paths have no links.
/// Takes a second when something fell silent, and else hardly any time.
Result<MountPoints> mount_points(const std::vector<std::string>& folders = {"/"});

/// Whether another computer or some program has to answer for what lies there: whoever reads it may wait for
/// ever. Asks none of them, and hears of a new mount within seconds. Of a path without links.
bool is_distant(const std::filesystem::path& path);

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
