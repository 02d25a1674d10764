#pragma once

#include <string>
#include <vector>

namespace platform {

/// The arguments of this process, the program's path first, as bytes that need not be valid text.
const std::vector<std::string>& arguments();

}  // namespace platform
