#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "platform/hidden.h"

namespace platform {

/// What one of macOS's tools says about how this computer is set up. Where this system has the same thing, it
/// answers in that tool's words; where it hasn't, or can't tell, nothing comes, as from a missing tool. Tests
/// bring a `root` folder of their own. May wait for some seconds, so never on the main thread.
std::optional<std::string> ask_setup_tool(const hidden::Command& tool,
                                          const std::filesystem::path& root = "/");

}  // namespace platform
