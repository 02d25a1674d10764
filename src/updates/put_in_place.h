#pragma once

#include <filesystem>
#include <string_view>

#include "base/result.h"

namespace updates {

/// Replaces a program's file, also while it runs. The new one is first started once to see whether this
/// computer has all that it needs. At any moment, even when the computer stops, the file is whole, the old
/// one or the new one. After a failure it is the old one, and nothing is left beside it.
Result<> put_in_place(const std::filesystem::path& program, std::string_view content);

}  // namespace updates
