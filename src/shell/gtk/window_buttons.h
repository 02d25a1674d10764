#pragma once

#include <gtk/gtk.h>

namespace shell {

/// The buttons that close, minimise and maximise `window`: three quiet circles, made to lie over the page's
/// title bar.
GtkWidget* make_window_buttons(GtkWindow* window);

void toggle_maximized(GtkWindow* window);

}  // namespace shell
