#pragma once

#include <filesystem>

#include "base/result.h"

namespace platform {

/// A folder for one kind of file, as the XDG rules find it: the variable when it holds an absolute path,
/// otherwise the given folder in the user's home. Fails when there is no home.
Result<std::filesystem::path> user_folder(const char* variable, const char* below_home);

}  // namespace platform
