/*
 * Declares the function that registers commands for recording and reading updates.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_update_history_commands(shell::Commands& commands);

}  // namespace commands
