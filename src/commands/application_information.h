/*
 * Declares the registration step that built_commands() calls for application information.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_application_information_commands(shell::Commands& commands);

}  // namespace commands
