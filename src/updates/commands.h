#pragma once

#include "shell/commands.h"

namespace updates {

/// The program's own update, its release notes, what was updated, and newer data for scanning.
void add_update_commands(shell::Commands& commands);

}  // namespace updates
