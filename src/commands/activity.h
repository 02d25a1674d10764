/*
 * Declares the function that registers the command for reading the activity log.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_activity_commands(shell::Commands& commands);

}  // namespace commands
