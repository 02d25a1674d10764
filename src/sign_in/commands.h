#pragma once

#include "shell/commands.h"

namespace sign_in {

/// Signing in and out, and the person's account.
void add_account_commands(shell::Commands& commands);

}  // namespace sign_in
