#pragma once

#include <span>
#include <string_view>

#include "shell/commands.h"

namespace app {

/// Every command that pages know. One whose feature is not built yet answers with a plain failure.
shell::Commands all_commands();

/// The commands of the features that are built.
shell::Commands built_commands();

/// The names of every command, also of those not built yet.
std::span<const std::string_view> command_names();

}  // namespace app
