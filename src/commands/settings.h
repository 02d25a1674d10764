/*
 * Declares the registration step that built_commands() calls for settings.
 */
#pragma once

#include "shell/commands.h"

namespace commands {

void add_settings_commands(shell::Commands& commands);

}  // namespace commands
