/*
 * Declares the call that adds the performance commands to the shell.
 */
#pragma once

#include "shell/commands.h"

namespace performance {

void add_performance_commands(shell::Commands& commands);

}  // namespace performance
