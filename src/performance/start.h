#pragma once

#include "shell/app.h"

namespace performance {

/// A step of the start. Needs the store.
Result<> start(shell::App& app);

}  // namespace performance
