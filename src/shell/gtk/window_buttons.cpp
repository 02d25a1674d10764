/*
 * Builds a row of small icon buttons that act directly on the given window, with icons that follow
 * the desktop's font size. Their look comes from the style sheet in style.cpp, found by the row's
 * name.
 */
#include "shell/gtk/window_buttons.h"

#include "shell/gtk/style.h"

namespace shell {

namespace {

void grow_with_font(GtkImage* image) { gtk_image_set_pixel_size(image, grow_with_text(12)); }

void add_button(GtkWidget* row, const char* purpose, const char* icon, GCallback clicked, GtkWindow* window) {
  GtkWidget* button = gtk_button_new();
  GtkWidget* image = gtk_image_new_from_icon_name(icon, GTK_ICON_SIZE_MENU);
  grow_with_font(GTK_IMAGE(image));
  // The settings outlive the window, so the connection is tied to the image and ends with it.
  // Swapped, it passes the image as the first argument, which is what grow_with_font() takes.
  g_signal_connect_object(gtk_settings_get_default(), "notify::gtk-font-name", G_CALLBACK(grow_with_font),
                          image, G_CONNECT_SWAPPED);
  gtk_container_add(GTK_CONTAINER(button), image);
  gtk_widget_set_tooltip_text(button, purpose);
  // The button holds only a picture, so a screen reader needs the name from here.
  atk_object_set_name(gtk_widget_get_accessible(button), purpose);
  // Keeps the buttons out of the Tab order.
  gtk_widget_set_can_focus(button, FALSE);
  g_signal_connect_swapped(button, "clicked", clicked, window);
  gtk_container_add(GTK_CONTAINER(row), button);
}

}  // namespace

void toggle_maximized(GtkWindow* window) {
  // Asks the window itself instead of remembering clicks, so it stays right when the window was
  // maximised another way.
  if (gtk_window_is_maximized(window)) gtk_window_unmaximize(window);
  else gtk_window_maximize(window);
}

// Returns a row that no container owns yet and that has not been shown; both are left to the
// caller.
GtkWidget* make_window_buttons(GtkWindow* window) {
  GtkWidget* row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  gtk_widget_set_name(row, "window-buttons");
  // Keeps the row at its natural size in the corner instead of stretching it over its parent.
  gtk_widget_set_halign(row, GTK_ALIGN_START);
  gtk_widget_set_valign(row, GTK_ALIGN_START);
  add_button(row, "Close", "window-close-symbolic", G_CALLBACK(gtk_window_close), window);
  add_button(row, "Minimize", "window-minimize-symbolic", G_CALLBACK(gtk_window_iconify), window);
  add_button(row, "Maximize", "window-maximize-symbolic", G_CALLBACK(toggle_maximized), window);
  return row;
}

}  // namespace shell
