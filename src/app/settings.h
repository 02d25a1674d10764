#pragma once

#include "shell/app.h"

namespace app {

/// A step of the start.
Result<> recall_gaming_mode(shell::App& app);

void add_settings_commands(shell::Commands& commands);

}  // namespace app
