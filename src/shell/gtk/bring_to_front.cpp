#include "shell/gtk/bring_to_front.h"

#include <gdk/gdkx.h>
#include <string_view>

#include "shell/gtk/gobject.h"

namespace shell {

namespace {

/// GNOME's setting for scales such as 125 %. With it, GNOME blurs all windows of X11.
bool blurs_x11_windows() {
  const char* desktop = g_getenv("XDG_CURRENT_DESKTOP");
  if (desktop == nullptr || std::string_view(desktop).find("GNOME") == std::string_view::npos) return false;
  GSettingsSchemaSource* installed = g_settings_schema_source_get_default();
  GSettingsSchema* mutter =
      installed ? g_settings_schema_source_lookup(installed, "org.gnome.mutter", TRUE) : nullptr;
  if (mutter == nullptr) return false;
  const Owned<GSettings> settings(g_settings_new_full(mutter, nullptr, nullptr));
  const bool has_features = g_settings_schema_has_key(mutter, "experimental-features");
  g_settings_schema_unref(mutter);
  if (!has_features) return false;
  char** features = g_settings_get_strv(settings.get(), "experimental-features");
  const bool blurs = g_strv_contains(features, "scale-monitor-framebuffer");
  g_strfreev(features);
  return blurs;
}

/// On Wayland only a window that appears comes to the front. The questions that it has open would stay
/// behind.
void appear_anew(GtkWindow* window) {
  gtk_widget_hide(GTK_WIDGET(window));
  gtk_widget_show(GTK_WIDGET(window));
  GList* windows = gtk_window_list_toplevels();
  for (GList* other = windows; other != nullptr; other = other->next) {
    GtkWindow* question = GTK_WINDOW(other->data);
    const bool is_open = gtk_widget_get_visible(GTK_WIDGET(question));
    if (is_open && gtk_window_get_transient_for(question) == window) appear_anew(question);
  }
  g_list_free(windows);
}

}  // namespace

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
  if (GDK_IS_X11_WINDOW(shown)) gtk_window_present_with_time(window, gdk_x11_get_server_time(shown));
  else if (was_shown && !gtk_window_is_active(window)) appear_anew(window);
}

}  // namespace shell
