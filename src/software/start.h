#pragma once

#include "shell/app.h"

namespace software {

/// Nothing is checked until a person asks.
Result<> prepare_software_checks(shell::App& app);

}  // namespace software
