#pragma once

#include "shell/commands.h"

namespace app {

/// Everything that pages may ask of the core.
shell::Commands all_commands();

}  // namespace app
