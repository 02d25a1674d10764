#pragma once

#include "shell/context.h"

namespace shell {

/// Gives the window's own parts their look. Once, when GTK has started.
void use_style(const WindowSettings& window);

/// A size in pixels, as much larger as the desktop's text is. The page grows with that text by itself.
int grow_with_text(int size);

}  // namespace shell
