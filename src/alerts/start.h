#pragma once

#include "shell/app.h"

namespace alerts {

/// A step of the start: looks every 15 seconds for what a person should hear of.
Result<> start(shell::App& app);

}  // namespace alerts
