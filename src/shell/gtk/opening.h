#pragma once

#include <string>

#include "base/result.h"

namespace shell {

/// Opens a web address, or the path of a file or folder, with the system's default application. From any
/// thread.
Result<> open_with_default(const std::string& address);

}  // namespace shell
