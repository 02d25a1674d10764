#pragma once

#include <filesystem>

#include "base/result.h"

namespace platform {

/// The file that a process runs, from its "exe" link below /proc.
Result<std::filesystem::path> running_file(const std::filesystem::path& link);

}  // namespace platform
