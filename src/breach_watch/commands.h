/*
 * Declares the function that registers the breach commands with the shell.
 */
#pragma once

#include "shell/commands.h"

namespace breach_watch {

void add_breach_commands(shell::Commands& commands);

}  // namespace breach_watch
