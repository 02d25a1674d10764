#pragma once

#include "shell/app.h"

namespace quarantine {

/// A step of the start: places the vault, and settles beside everything else what was under way when the
/// program last died, and later what the store refuses to note.
Result<> open_quarantine(shell::App& app);

}  // namespace quarantine
