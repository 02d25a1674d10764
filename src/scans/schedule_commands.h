#pragma once

#include "shell/commands.h"

namespace scans {

/// When scans run by themselves.
void add_scan_schedule_commands(shell::Commands& commands);

}  // namespace scans
