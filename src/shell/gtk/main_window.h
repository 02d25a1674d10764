#pragma once

#include <functional>
#include <gtk/gtk.h>
#include <optional>

#include "shell/context.h"
#include "shell/desktop.h"
#include "shell/gtk/gobject.h"

namespace shell {

/// The one window: the page fills it, and the window's buttons lie over the page's title bar. It is made
/// hidden and is never destroyed before this object. Only on the main thread.
class MainWindow {
 public:
  using Report = std::function<void(WindowEvent)>;

  MainWindow(const WindowSettings& settings, GtkWidget* page, Report report);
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

  GtkWindow* window_;
  Report report_;
  std::optional<GdkPoint> last_place_;
};

}  // namespace shell
