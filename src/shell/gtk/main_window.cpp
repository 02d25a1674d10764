#include "shell/gtk/main_window.h"

#include <algorithm>

#include "shell/gtk/bring_to_front.h"
#include "shell/gtk/style.h"
#include "shell/gtk/window_buttons.h"
#include "shell/tray_pictures.h"

namespace shell {

namespace {

/// The program's mark in all its sizes; whoever shows it takes the one that fits.
void set_icon(GtkWindow* window) {
  GList* icons = nullptr;
  for (const int side : kTrayPictureSides) {
    const std::span<const uint8_t> pixels = tray_picture(side).pixels;
    icons = g_list_append(icons, gdk_pixbuf_new_from_data(pixels.data(), GDK_COLORSPACE_RGB, TRUE, 8, side,
                                                          side, side * 4, nullptr, nullptr));
  }
  gtk_window_set_icon_list(window, icons);
  g_list_free_full(icons, g_object_unref);
}

}  // namespace

GdkMonitor* main_monitor() {
  GdkDisplay* display = gdk_display_get_default();
  GdkMonitor* primary = gdk_display_get_primary_monitor(display);
  return primary != nullptr ? primary : gdk_display_get_monitor(display, 0);
}

MainWindow::MainWindow(const WindowSettings& settings, GtkWidget* page, Reports reports)
    : window_(GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL))),
      report_(std::move(reports)),
      width_(grow_with_text(settings.width)),
      height_(grow_with_text(settings.height)) {
  // Not every window manager keeps a window on the screen.
  if (GdkMonitor* monitor = main_monitor()) {
    GdkRectangle room;
    gdk_monitor_get_workarea(monitor, &room);
    width_ = std::min(width_, room.width);
    height_ = std::min(height_, room.height);
  }
  gtk_widget_set_name(GTK_WIDGET(window_), "main-window");
  gtk_window_set_title(window_, settings.title.c_str());
  gtk_window_set_default_size(window_, width_, height_);
  gtk_window_set_position(window_, GTK_WIN_POS_CENTER);
  set_icon(window_);

  // An empty title bar of our own keeps the system's away; the window keeps its edges to resize it by.
  GtkWidget* title = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  gtk_widget_set_name(title, "main-window-title");
  gtk_window_set_titlebar(window_, title);

  GtkWidget* layers = gtk_overlay_new();
  gtk_widget_set_size_request(layers, settings.least_width, settings.least_height);
  gtk_container_add(GTK_CONTAINER(layers), page);
  gtk_overlay_add_overlay(GTK_OVERLAY(layers), make_window_buttons(window_));
  gtk_container_add(GTK_CONTAINER(window_), layers);
  gtk_widget_show_all(layers);
  // The page is laid out in its size while nobody sees it yet.
  gtk_widget_realize(GTK_WIDGET(window_));

  connect<&MainWindow::on_close>(window_, "delete-event", this);
  connect<&MainWindow::on_active_changed>(window_, "notify::is-active", this);
  connect<&MainWindow::on_visible_changed>(window_, "notify::visible", this);
  connect<&MainWindow::on_resized>(window_, "configure-event", this);
  connect<&MainWindow::on_state_changed>(window_, "window-state-event", this);
}

MainWindow::~MainWindow() {
  g_signal_handlers_disconnect_by_data(window_, this);
  gtk_widget_destroy(GTK_WIDGET(window_));
}

void MainWindow::carry_out(WindowRequest request) {
  switch (request) {
    case WindowRequest::Show: return show();
    case WindowRequest::Unminimize: return gtk_window_deiconify(window_);
    case WindowRequest::Focus: return bring_to_front(window_);
    case WindowRequest::Hide: return hide();
    case WindowRequest::Minimize: return gtk_window_iconify(window_);
    case WindowRequest::ToggleMaximize: return toggle_maximized(window_);
    case WindowRequest::Close: return report_.event(WindowEvent::CloseRequested);
    case WindowRequest::StartDragging: return start_dragging();
  }
}

void MainWindow::show() {
  if (gtk_widget_get_visible(GTK_WIDGET(window_))) return;
  if (last_place_) gtk_window_move(window_, last_place_->x, last_place_->y);
  gtk_widget_show(GTK_WIDGET(window_));
}

/// Remembers the place, since a window that comes back is placed like a new one. That of a maximised one is
/// the screen's corner.
void MainWindow::hide() {
  if (!gtk_widget_get_visible(GTK_WIDGET(window_))) return;
  last_place_.reset();
  if (!is_in(GDK_WINDOW_STATE_MAXIMIZED)) {
    last_place_.emplace();
    gtk_window_get_position(window_, &last_place_->x, &last_place_->y);
  }
  gtk_widget_hide(GTK_WIDGET(window_));
}

/// The request comes from the page a moment after the press; a button released meanwhile must not drag any
/// more.
void MainWindow::start_dragging() {
  GdkWindow* window = gtk_widget_get_window(GTK_WIDGET(window_));
  if (window == nullptr) return;
  GdkDevice* pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_window_get_display(window)));
  GdkModifierType held;
  gdk_window_get_device_position(window, pointer, nullptr, nullptr, &held);
  if ((held & GDK_BUTTON1_MASK) == 0) return;
  GdkPoint at;
  gdk_device_get_position(pointer, nullptr, &at.x, &at.y);
  gtk_window_begin_move_drag(window_, GDK_BUTTON_PRIMARY, at.x, at.y, GDK_CURRENT_TIME);
}

/// The window stays, whatever the program makes of the request.
gboolean MainWindow::on_close(GdkEvent*) {
  report_.event(WindowEvent::CloseRequested);
  return TRUE;
}

void MainWindow::on_active_changed(GParamSpec*) {
  report_.event(gtk_window_is_active(window_) ? WindowEvent::Focused : WindowEvent::Blurred);
  report_view();
}

/// A maximised window comes back maximised, and would have forgotten its own size.
void MainWindow::on_visible_changed(GParamSpec*) {
  if (!gtk_widget_get_visible(GTK_WIDGET(window_))) gtk_window_resize(window_, width_, height_);
  report_view();
}

gboolean MainWindow::on_resized(GdkEvent*) {
  if (!is_in(GDK_WINDOW_STATE_MAXIMIZED)) gtk_window_get_size(window_, &width_, &height_);
  return FALSE;
}

gboolean MainWindow::on_state_changed(GdkEvent*) {
  report_view();
  return FALSE;
}

/// By the system's word: GTK's own comes later than the new size.
bool MainWindow::is_in(GdkWindowState state) const {
  GdkWindow* shown = gtk_widget_get_window(GTK_WIDGET(window_));
  return shown != nullptr && (gdk_window_get_state(shown) & state) != 0;
}

void MainWindow::report_view() {
  if (!gtk_widget_get_visible(GTK_WIDGET(window_)) || is_in(GDK_WINDOW_STATE_ICONIFIED))
    return report_.view(WindowView::Hidden);
  report_.view(gtk_window_is_active(window_) ? WindowView::InFront : WindowView::Behind);
}

}  // namespace shell
