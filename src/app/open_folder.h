#pragma once

#include "shell/commands.h"

namespace app {

/// Showing where something lies that a page lists.
void add_open_folder_commands(shell::Commands& commands);

}  // namespace app
