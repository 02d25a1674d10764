#pragma once

#include "shell/commands.h"

namespace shell {

/// The shell's own commands for our pages, named "plugin:" + part + "|" + command.
void add_shell_commands(Commands& commands);

}  // namespace shell
