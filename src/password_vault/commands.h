/*
 * Lets the shell's start add the password vault's commands.
 */
#pragma once

#include "shell/commands.h"

namespace password_vault {

void add_password_commands(shell::Commands& commands);

}  // namespace password_vault
