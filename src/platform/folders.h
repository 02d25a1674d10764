#pragma once

#include <filesystem>
#include <string_view>

#include "base/result.h"

namespace platform {

/// The person's own folder. An Io error when the system knows none.
Result<std::filesystem::path> home_folder();

/// The folder of the program's own data for this user, named after its identifier. It need not exist.
/// An Io error when the system knows no home folder.
Result<std::filesystem::path> data_folder(std::string_view identifier);
/// The same for its log file.
Result<std::filesystem::path> log_folder(std::string_view identifier);

}  // namespace platform
