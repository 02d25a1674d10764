#pragma once

#include "shell/commands.h"

namespace software {

/// The page on the updates of other programs.
void add_software_commands(shell::Commands& commands);

}  // namespace software
