#pragma once

#include <string>

namespace platform {

/// What the linker made of everything in this program: another build has another one.
std::string build_id();

}  // namespace platform
