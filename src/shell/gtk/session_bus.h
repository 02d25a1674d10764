#pragma once

#include <functional>
#include <gio/gio.h>

/// The message bus of the person's session, which carries the tray icon, notifications and the desktop's
/// settings. There may be none.
namespace shell::session_bus {

/// Keeps every library from starting a bus of its own where the session has none. Before anything asks for
/// the bus.
void settle();

/// Calls `use` soon on the main thread, or never without a bus. Only on the main thread.
void with(std::function<void(GDBusConnection*)> use);

}  // namespace shell::session_bus
