#include "shell/gtk/bring_to_front.h"

#include <gdk/gdkx.h>

namespace shell {

/// A window manager keeps a window behind the others when its time is older than their last click. GTK knows
/// only the clicks on our own windows, so the time comes from the X server, which needs a window that is
/// shown.
void bring_to_front(GtkWindow* window) {
  gtk_widget_show(GTK_WIDGET(window));
  GdkWindow* shown = gtk_widget_get_window(GTK_WIDGET(window));
  const guint32 now = GDK_IS_X11_WINDOW(shown) ? gdk_x11_get_server_time(shown) : GDK_CURRENT_TIME;
  gtk_window_present_with_time(window, now);
}

}  // namespace shell
