#pragma once

#include <filesystem>
#include <string>

namespace platform {

/// What the linker made of everything in a program: another build has another one. Empty when the file has
/// none, or is no program at all: whoever put it there may have made it up.
std::string build_id_of(const std::filesystem::path& program);

/// The same of this very program.
std::string build_id();

}  // namespace platform
