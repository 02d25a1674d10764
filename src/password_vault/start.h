#pragma once

#include "shell/app.h"

namespace password_vault {

/// A step of the start.
Result<> open_password_vault(shell::App& app);

}  // namespace password_vault
