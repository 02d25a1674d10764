#pragma once

#include <filesystem>
#include <optional>

namespace platform {

/// Whether whoever takes the disk out can't read it: the system's as well as the one with this person's home.
/// Nothing where that can't be told, as for a file system that lies on no device of its own.
std::optional<bool> disks_are_encrypted(const std::filesystem::path& root);

}  // namespace platform
