#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "shell/app.h"

namespace shell {

/// Asks the person for a folder and waits for the answer, so never on the main thread. Nothing when they
/// chose none, also because the program ends.
std::optional<std::filesystem::path> ask_for_folder(shell::App& app, const std::string& title);

}  // namespace shell
