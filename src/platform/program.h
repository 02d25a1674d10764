#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

/// The file that this process runs.
Result<std::filesystem::path> program_file();

/// The same, or where another build was put in its place meanwhile, as an update does: a path at which the
/// one can still be read that this process runs.
std::filesystem::path file_of_running_build();

/// Starts another program, found on the search path, and does not wait for it. Fails when it can't be
/// started.
Result<> launch(const std::string& program, const std::vector<std::string>& arguments);

/// Replaces this process by a fresh one of the same program without arguments. Returns only when that fails.
/// Nothing may be left to do: no destructor runs.
Result<> relaunch();

}  // namespace platform
