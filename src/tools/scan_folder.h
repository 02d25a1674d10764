#pragma once

#include <filesystem>

namespace tools {

/// Examines every file below the folder with the program's engine and writes a line for each to standard
/// output: its verdict, the threat's name and its path, with tabs between. Nothing is quarantined or
/// remembered. Returns the exit code.
int scan_folder(const std::filesystem::path& folder);

}  // namespace tools
