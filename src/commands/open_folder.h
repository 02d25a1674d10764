#pragma once

#include "shell/commands.h"

namespace commands {

/// Showing where something lies that a page lists.
void add_open_folder_commands(shell::Commands& commands);

}  // namespace commands
