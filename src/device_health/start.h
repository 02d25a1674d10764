#pragma once

#include "shell/app.h"

namespace device_health {

/// Places the HeldCheck.
Result<> place_held_check(shell::App& app);

}  // namespace device_health
