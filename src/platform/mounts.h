#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

/// The folders in which the system mounts the drives that this person plugs in.
std::vector<std::filesystem::path> media_folders();

/// What is mounted directly in one of these folders. Asks the system alone and never a drive, which may not
/// answer.
Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders);

/// Where what lies on no disk of this computer is mounted: other computers' folders, which may keep a reader
/// waiting for ever, and the system's views of itself. Not those that hold this person's home.
Result<std::set<std::string>> mounts_without_disk();
/// Where everything else is mounted.
Result<std::set<std::string>> mounts_of_disks();

}  // namespace platform
