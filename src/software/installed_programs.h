#pragma once

#include <vector>

#include "shell/commands.h"
#include "software/installed_program.h"

namespace software {

/// No list of them can be had on this system: always empty.
std::vector<InstalledProgram> installed_programs();

void add_installed_program_commands(shell::Commands& commands);

}  // namespace software
