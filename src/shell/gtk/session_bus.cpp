#include "shell/gtk/session_bus.h"

#include <filesystem>

#include "shell/gtk/gobject.h"

namespace shell::session_bus {

void settle() {
  if (g_getenv("DBUS_SESSION_BUS_ADDRESS") != nullptr) return;
  const std::filesystem::path socket = std::filesystem::path(g_get_user_runtime_dir()) / "bus";
  std::error_code ignored;
  if (!std::filesystem::exists(socket, ignored)) g_setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", FALSE);
}

void with(std::function<void(GDBusConnection*)> use) {
  using Use = std::function<void(GDBusConnection*)>;
  const auto reached = [](GObject*, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<Use> use(static_cast<Use*>(data));
    // Never given back: it stays open as long as we live.
    GDBusConnection* bus = g_bus_get_finish(result, nullptr);
    if (bus == nullptr) return;
    // Protection goes on when the bus ends.
    g_dbus_connection_set_exit_on_close(bus, FALSE);
    (*use)(bus);
  };
  g_bus_get(G_BUS_TYPE_SESSION, nullptr, reached, new Use(std::move(use)));
}

}  // namespace shell::session_bus
