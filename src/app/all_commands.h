#pragma once

#include "shell/commands.h"

namespace app {

/// Every command of every feature.
shell::Commands all_commands();

}  // namespace app
