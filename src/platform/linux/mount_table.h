#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/mounts.h"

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
  /// Another computer or some program answers for it, or the system shows itself there: whoever looks may
  /// wait for ever. Never what holds this person's home: where that is silent, nothing works in any case.
  bool is_elsewhere = false;
  /// The same of programs that show this computer's own folders: their data may lie on a silent one.
  bool may_fall_silent = false;
};
using Mounts = std::vector<Mount>;

/// All mounts in their order: of two at one place, the later one covers the other. Tests bring a `root` of
/// their own.
Result<Mounts> read_mounts(const std::filesystem::path& root = "/");

/// The same as of this moment, for what is asked again and again: they are read anew only after a change. The
/// last ones known while the system doesn't tell. What took long to read holds for as long again. From any
/// thread.
std::shared_ptr<const Mounts> current_mounts();

MountPoints mount_points(const Mounts& mounts);

/// The mount on which a path lies; nullptr when there is none.
const Mount* mount_of(const Mounts& mounts, const std::filesystem::path& path);

}  // namespace platform
