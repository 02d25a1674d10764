/*
 * Declares the one call that registers the backup commands.
 */
#pragma once

#include "shell/commands.h"

namespace backups {

void add_backup_commands(shell::Commands& commands);

}  // namespace backups
