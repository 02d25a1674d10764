#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "shell/commands.h"

/// What pages and the protection status need to know about the operating system itself.
namespace platform_support {

/// The folders that exist but that the system does not let this program list, in the order given.
std::vector<std::filesystem::path> blocked_folders(const std::vector<std::filesystem::path>& folders);

/// Opens a pane of the system's settings by its key. Fails with a sentence for the person.
Result<> open_mac_settings(const std::string& pane);

void add_commands(shell::Commands& commands);

}  // namespace platform_support
