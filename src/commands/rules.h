#pragma once

#include "shell/commands.h"

namespace commands {

/// The rules that scans match files against.
void add_rule_commands(shell::Commands& commands);

}  // namespace commands
