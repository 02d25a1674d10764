#pragma once

#include "shell/commands.h"

namespace engine {

/// What pages may know of the scan engine, its cache and rules, and look-ups at the cloud service.
void add_engine_commands(shell::Commands& commands);

}  // namespace engine
