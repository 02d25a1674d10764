#pragma once

#include "shell/commands.h"

namespace protection {

/// How protection stands, its switches, and what each module covers.
void add_protection_commands(shell::Commands& commands);

}  // namespace protection
