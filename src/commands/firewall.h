/*
 * Declares the registration step that built_commands() calls for the firewall.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_firewall_commands(shell::Commands& commands);

}  // namespace commands
