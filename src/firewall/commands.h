#pragma once

#include "shell/commands.h"

namespace firewall {

void add_firewall_commands(shell::Commands& commands);

}  // namespace firewall
