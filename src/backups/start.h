#pragma once

#include "shell/app.h"

namespace backups {

/// A step of the start: places the backups, and tidies them beside everything else. Behind the link to the
/// protection service.
Result<> place_backups(shell::App& app);

}  // namespace backups
