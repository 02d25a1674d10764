#pragma once

#include "shell/context.h"

namespace app {

/// What this program is. Everything in it is fixed when the program is built.
shell::Context build_context(shell::Assets pages);

/// The shell's commands that the program's own pages may call in its main window.
shell::Authority page_permissions(const std::string& window);

}  // namespace app
