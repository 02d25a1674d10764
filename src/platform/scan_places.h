#pragma once

#include <filesystem>
#include <span>
#include <string_view>
#include <vector>

/// Where this system keeps what a scan looks for, and what it leaves alone.
namespace platform {

/// Folders that a scan from above does not enter: no files of this computer's disks. Without a last slash.
std::span<const std::string_view> places_left_out();

/// Where what runs by itself or comes from outside lies. Some may not exist, and some may repeat.
std::vector<std::filesystem::path> quick_scan_roots();

/// Folders that belong to the system, each with a last slash, and those among them that people fill.
std::span<const std::string_view> operating_system_folders();
std::span<const std::string_view> own_folders_among_them();

/// Extensions, in lower case, of what only this system runs.
std::span<const std::string_view> program_extensions();

}  // namespace platform
