#pragma once

#include "shell/commands.h"

namespace updates {

/// What was updated, and newer data for scanning.
void add_update_commands(shell::Commands& commands);

}  // namespace updates
