#pragma once

#include "shell/commands.h"

namespace breaches {

void add_breach_commands(shell::Commands& commands);

}  // namespace breaches
