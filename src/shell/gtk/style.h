#pragma once

#include "shell/context.h"

namespace shell {

/// Gives the window's own parts their look. Once, when GTK has started.
void use_style(const WindowSettings& window);

/// How many times its usual size the desktop's font has, never below 1. Text grows by it beside its
/// resolution, which is another setting.
double font_growth();

/// A size in pixels, as much larger as the desktop's text is.
int grow_with_text(int size);

}  // namespace shell
