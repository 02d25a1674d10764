// The yardstick for our start: a window of the same size with a page that only has to be drawn, as any
// program on the same libraries would open it. It has no part of ours, so that it stays when we get faster.
#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

namespace {

constexpr const char* kPage = R"html(<!doctype html>
<html><head><meta charset="utf-8"><title>Static</title><style>
body { margin: 0; background: #0a0e1a; color: #eef1f8; font: 13px sans-serif; display: flex }
nav { width: 216px; height: 100vh; border-right: 1px solid #1b2233 }
nav p { margin: 44px 8px 0; padding: 6px 36px; height: 18px; background: #1a2135 }
main { padding: 70px 46px }
</style></head><body><nav><p>Dashboard</p></nav><main><h1>Dashboard</h1></main></body></html>)html";

void show_when_loaded(GtkWidget* page, WebKitLoadEvent event, gpointer) {
  if (event == WEBKIT_LOAD_FINISHED) gtk_widget_show_all(gtk_widget_get_toplevel(page));
}

}  // namespace

int main(int count, char** arguments) {
  gtk_init(&count, &arguments);
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), 1200, 800);
  gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
  // Drawn by the processor, as our pages are.
  WebKitSettings* settings = webkit_settings_new_with_settings(
      "hardware-acceleration-policy", WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, nullptr);
  GtkWidget* page = webkit_web_view_new_with_settings(settings);
  g_signal_connect(page, "load-changed", G_CALLBACK(show_when_loaded), nullptr);
  gtk_container_add(GTK_CONTAINER(window), page);
  webkit_web_view_load_html(WEBKIT_WEB_VIEW(page), kPage, nullptr);
  gtk_main();
}
