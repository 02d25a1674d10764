#pragma once

#include "shell/app.h"

namespace app {

/// Brings up every service, in order, and places each among the managed values. The first step that fails
/// stops the start; its error carries the whole reason for the person. On the start thread.
Result<> start_everything(shell::App& app);

}  // namespace app
