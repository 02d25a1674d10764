#pragma once

namespace shell {

/// Gives the window's own parts their look. Once, when GTK has started.
void use_style();

}  // namespace shell
