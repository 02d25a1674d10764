#pragma once

#include "shell/commands.h"

namespace console {

/// What a person lets the company's console see.
void add_console_commands(shell::Commands& commands);

}  // namespace console
