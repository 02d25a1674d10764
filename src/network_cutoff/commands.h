/*
 * Adds the commands that show and release the network cut-off.
 */
#pragma once

#include "shell/commands.h"

namespace network_cutoff {

void add_network_cutoff_commands(shell::Commands& commands);

}  // namespace network_cutoff
