#pragma once

#include "shell/app.h"

/// What the program did: its activity log and its running totals.
namespace app {

/// A step of the start: the totals go on from where they stood.
Result<> recall_statistics(shell::App& app);

void add_activity_commands(shell::Commands& commands);

}  // namespace app
