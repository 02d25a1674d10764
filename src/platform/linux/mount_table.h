#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

struct Mount {
  /// No other mount has the same number while this one is there.
  std::string id;
  std::filesystem::path point;
  /// Numbers that all mounts of one file system share: "98:0".
  std::string device;
  /// The file system's, such as "ext4".
  std::string kind;
  /// Such as "/dev/sdb1"; other file systems have texts of their own.
  std::string source;
};

/// False for other computers' folders and the system's views of itself.
bool has_disk(const Mount& mount);

/// Whether another computer or some program has to answer for it.
bool may_fall_silent(const Mount& mount);

/// Whether this person's home lies there: where that is silent, nothing works in any case.
bool holds_home(const Mount& mount);

/// All mounts in their order: of two at one place, the later one covers the other. Tests bring a `root` of
/// their own.
Result<std::vector<Mount>> read_mounts(const std::filesystem::path& root = "/");

/// The mount on which a path lies; nullptr when there is none.
const Mount* mount_of(const std::vector<Mount>& mounts, const std::filesystem::path& path);

}  // namespace platform
