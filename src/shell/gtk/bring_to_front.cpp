#include "shell/gtk/bring_to_front.h"

#include <gdk/gdkx.h>
#include <string_view>

#include "shell/gtk/gnome_settings.h"
#include "shell/gtk/gobject.h"

namespace shell {

namespace {

/// GNOME's setting for scales such as 125 %. With it, GNOME blurs all windows of X11.
bool blurs_x11_windows() {
  const char* desktop = g_getenv("XDG_CURRENT_DESKTOP");
  if (desktop == nullptr || std::string_view(desktop).find("GNOME") == std::string_view::npos) return false;
  const Owned<GSettings> mutter = gnome_settings("org.gnome.mutter", "experimental-features");
  if (mutter == nullptr) return false;
  char** features = g_settings_get_strv(mutter.get(), "experimental-features");
  const bool blurs = g_strv_contains(features, "scale-monitor-framebuffer");
  g_strfreev(features);
  return blurs;
}

/// On Wayland only a window that appears comes to the front. The questions that it has open would stay
/// behind.
void appear_anew(GtkWindow* window) {
  const OwnedText folder(
      GTK_IS_FILE_CHOOSER(window) ? gtk_file_chooser_get_current_folder(GTK_FILE_CHOOSER(window)) : nullptr);
  gtk_widget_hide(GTK_WIDGET(window));
  // A folder chooser forgets where it was.
  if (folder != nullptr) gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(window), folder.get());
  gtk_widget_show(GTK_WIDGET(window));
  if (GtkWindow* question = question_of(window)) appear_anew(question);
}

}  // namespace

GtkWindow* question_of(GtkWindow* window) {
  GtkWindow* question = nullptr;
  GList* windows = gtk_window_list_toplevels();
  for (GList* each = windows; each != nullptr; each = each->next) {
    const bool is_open = GTK_IS_DIALOG(each->data) && gtk_widget_get_visible(GTK_WIDGET(each->data));
    if (is_open && gtk_window_get_transient_for(GTK_WINDOW(each->data)) == window)
      question = GTK_WINDOW(each->data);
  }
  g_list_free(windows);
  return question;
}

/// Wayland lets no program bring its own window forward. Its desktops show windows of X11, too.
void choose_window_system() {
  if (g_getenv("WAYLAND_DISPLAY") != nullptr && !blurs_x11_windows()) gdk_set_allowed_backends("x11,*");
}

/// A window manager keeps a window behind the others when its time is older than their last click. GTK knows
/// only the clicks on our own windows, so the time comes from the X server, which needs a window that is
/// shown.
void bring_to_front(GtkWindow* window) {
  const bool was_shown = gtk_widget_get_visible(GTK_WIDGET(window));
  gtk_widget_show(GTK_WIDGET(window));
  GdkWindow* shown = gtk_widget_get_window(GTK_WIDGET(window));
  if (GDK_IS_X11_WINDOW(shown)) {
    // Some desktops would only show that the window wants attention on another of their workspaces.
    gdk_x11_window_move_to_current_desktop(shown);
    gtk_window_present_with_time(window, gdk_x11_get_server_time(shown));
  } else if (was_shown && !gtk_window_is_active(window)) {
    appear_anew(window);
  }
}

}  // namespace shell
