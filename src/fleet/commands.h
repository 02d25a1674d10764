/*
 * Declares the one function that registers the fleet commands.
 */
#pragma once

#include "shell/commands.h"

namespace fleet {

void add_fleet_commands(shell::Commands& commands);

}  // namespace fleet
