#pragma once

#include <functional>
#include <gio/gio.h>
#include <libdbusmenu-glib/dbusmenu-glib.h>
#include <string>
#include <vector>

#include "shell/context.h"
#include "shell/desktop.h"
#include "shell/gtk/gobject.h"

namespace shell {

/// The tray icon. The desktop shows it through a service of its own, the watcher, that may come and go while
/// the program runs; the icon follows, and goes when the process leaves the bus. Only on the main thread; it
/// must live as long as the event loop runs.
class Tray {
 public:
  struct Reports {
    std::function<void(MouseButton)> click;
    std::function<void(const std::string& item)> menu;
    /// Whether the person has the icon on the screen; false until the first report.
    std::function<void(bool)> shown;
  };

  Tray(const TraySettings& settings, Reports reports);
  ~Tray();
  Tray(const Tray&) = delete;

  void set_picture(Picture picture);
  void set_menu(const std::vector<MenuItem>& items);

 private:
  void appear_on(GDBusConnection* bus);
  void join_watcher();
  void ask_for_panels();
  GVariant* property(std::string_view name) const;
  void on_method(std::string_view method);

  TraySettings settings_;
  Reports reports_;
  int side_ = 0;
  /// Four bytes a pixel: alpha, red, green, blue.
  std::vector<uint8_t> pixels_;
  Owned<DbusmenuMenuitem> menu_;
  Owned<DbusmenuServer> menu_server_;

  GDBusConnection* bus_ = nullptr;
  guint object_ = 0;
  guint panels_ = 0;
  guint watcher_ = 0;
};

}  // namespace shell
