#pragma once

#include "shell/commands.h"

namespace uninstall_lock {

/// Setting, changing and turning off the password that is asked for before the program is removed.
void add_uninstall_lock_commands(shell::Commands& commands);

}  // namespace uninstall_lock
