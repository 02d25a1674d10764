#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

/// The file that this process runs.
Result<std::filesystem::path> program_file();

/// The same, or where another account put another build in its place meanwhile, as its updates do: a path at
/// which the one can still be read that this process runs.
std::filesystem::path file_of_running_build();

/// Starts another program, found on the search path, and does not wait for it. Fails when it can't be
/// started.
Result<> launch(const std::string& program, const std::vector<std::string>& arguments);

/// Replaces this process by a fresh one of the same program without arguments. Returns only when that fails.
/// Nothing may be left to do: no destructor runs, and no thread may hang.
Result<> relaunch();

/// Ends this process at once; no destructor runs. Where a thread hangs, the system keeps the process: its
/// connections are shut down all the same, so that its window, for one, goes from the screen.
[[noreturn]] void end_process(int exit_code);

}  // namespace platform
