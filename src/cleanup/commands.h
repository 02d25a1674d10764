#pragma once

#include "cleanup/junk.h"
#include "shell/commands.h"

namespace cleanup {

void add_cleanup_commands(shell::Commands& commands);

/// Tests hand in folders and a clock of their own.
void add_junk_commands(shell::Commands& commands, std::function<JunkFolders()> folders, const Clock& clock);

}  // namespace cleanup
