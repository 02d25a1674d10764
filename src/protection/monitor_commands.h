#pragma once

#include "shell/commands.h"

namespace protection {

/// What the ransomware shield, the USB guard, the camera guard and the process monitor are told and asked.
void add_monitor_commands(shell::Commands& commands);

}  // namespace protection
