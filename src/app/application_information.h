/*
 * Lets the code that assembles the command table add the commands describing this build.
 */
#pragma once

#include "shell/commands.h"

namespace app {

void add_application_information_commands(shell::Commands& commands);

}  // namespace app
