#pragma once

namespace shell {

/// Keeps GTK, and with it the pages, dark while the person's desktop prefers dark. Once, when GTK has
/// started.
void follow_colour_scheme();

}  // namespace shell
