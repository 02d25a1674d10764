#pragma once

#include "shell/context.h"

namespace shell {

/// Gives the window's own parts their look. Once, when GTK has started.
void use_style(const WindowSettings& window);

}  // namespace shell
