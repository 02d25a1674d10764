/*
 * Declares the function that registers the command for the program's statistics.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_statistics_commands(shell::Commands& commands);

}  // namespace commands
