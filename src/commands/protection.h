#pragma once

#include "shell/commands.h"

namespace commands {

/// How protection stands, its switches, and what each module covers.
void add_protection_commands(shell::Commands& commands);

}  // namespace commands
