/*
 * Declares the function that adds web protection's commands to the shell.
 */
#pragma once

#include "shell/commands.h"

namespace web_protection {

void add_web_protection_commands(shell::Commands& commands);

}  // namespace web_protection
