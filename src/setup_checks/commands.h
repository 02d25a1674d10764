/*
 * Offers the setup checks to pages as commands; adding them twice to one Commands panics.
 */
#pragma once

#include "shell/commands.h"

namespace setup_checks {

void add_setup_check_commands(shell::Commands& commands);

}  // namespace setup_checks
