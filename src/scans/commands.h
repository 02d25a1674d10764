#pragma once

#include "shell/commands.h"

namespace scans {

/// Starting, following and steering scans, and their history.
void add_scan_commands(shell::Commands& commands);

}  // namespace scans
