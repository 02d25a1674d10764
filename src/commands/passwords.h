/*
 * Declares the registration step that built_commands() calls for passwords.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_password_commands(shell::Commands& commands);

}  // namespace commands
