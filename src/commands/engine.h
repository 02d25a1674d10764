#pragma once

#include "shell/commands.h"

namespace commands {

/// What pages may know of the scan engine, and emptying its cache.
void add_engine_commands(shell::Commands& commands);

}  // namespace commands
