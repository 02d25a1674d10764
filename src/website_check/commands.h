#pragma once

#include "shell/commands.h"

namespace website_check {

/// check_website, open_for_website
void add_website_check_commands(shell::Commands& commands);

}  // namespace website_check
