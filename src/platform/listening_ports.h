#pragma once

#include <cstdint>
#include <filesystem>
#include <set>

#include "base/result.h"

namespace platform {

/// The TCP ports at which this computer takes connections from others; those that only its own programs reach
/// are left out. The system tells them, and nobody is called. Fails when it doesn't. Tests bring a `root`
/// folder of their own.
Result<std::set<uint16_t>> ports_open_to_others(const std::filesystem::path& root = "/");

}  // namespace platform
