#pragma once

#include "shell/commands.h"

namespace commands {

/// Look-ups at the cloud service.
void add_cloud_commands(shell::Commands& commands);

}  // namespace commands
