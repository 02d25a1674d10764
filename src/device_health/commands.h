#pragma once

#include "shell/commands.h"

namespace device_health {

/// get_device_health, memory_test, get_connected_devices
void add_device_health_commands(shell::Commands& commands);

}  // namespace device_health
