/*
 * Adds the What's Watching commands to the shell's commands.
 */
#pragma once

#include "shell/commands.h"

namespace watching {

void add_watching_commands(shell::Commands& commands);

}  // namespace watching
