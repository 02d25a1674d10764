#pragma once

#include <functional>
#include <gtk/gtk.h>
#include <optional>

#include "shell/context.h"
#include "shell/desktop.h"
#include "shell/gtk/gobject.h"

namespace shell {

/// The screen that a window opens on, or nullptr while there is none.
GdkMonitor* main_monitor();

/// The one window: the page fills it, and the window's buttons lie over the page's title bar. It is made
/// hidden and is never destroyed before this object. Only on the main thread.
class MainWindow {
 public:
  struct Reports {
    std::function<void(WindowEvent)> event;
    std::function<void(WindowView)> view;
  };

  MainWindow(const WindowSettings& settings, GtkWidget* page, Reports reports);
  ~MainWindow();
  MainWindow(const MainWindow&) = delete;

  void carry_out(WindowRequest request);
  GtkWindow* widget() const { return window_; }

 private:
  void show();
  void hide();
  void start_dragging();

  gboolean on_close(GdkEvent*);
  void on_active_changed(GParamSpec*);
  void on_visible_changed(GParamSpec*);
  gboolean on_resized(GdkEvent*);
  gboolean on_state_changed(GdkEvent*);
  bool is_in(GdkWindowState state) const;
  void report_view();

  GtkWindow* window_;
  Reports report_;
  std::optional<GdkPoint> last_place_;
  /// Of the window when it isn't maximised.
  int width_;
  int height_;
};

}  // namespace shell
