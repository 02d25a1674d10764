/*
 * Starts two private message buses, points the process's environment at them and sends the signals
 * by which a desktop tells that a drive is about to leave. One connection speaks as the volume
 * monitor on the session bus, one as the disk service on the system bus, and a third under an
 * unrelated name there. Code that looks up its bus after construction hears them. The buses are
 * declared before the connections, so they start first and stop last. The environment belongs to
 * the whole process, so only one such object can be in use at a time.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <gio/gio.h>
#include <stdexcept>
#include <string>

/// A session bus and a system bus on which somebody ejects drives.
class EjectingDesktop {
 public:
  /// As GNOME's and Xfce's file managers do: everybody hears of it before.
  void say_that_it_leaves(const std::filesystem::path& drive) {
    // The signal names the drive by URI. The path has to be absolute, since g_filename_to_uri
    // gives null for a relative one.
    g_autofree char* address = g_filename_to_uri(drive.c_str(), nullptr, nullptr);
    emit(session_, "/org/gtk/Private/RemoteVolumeMonitor", "org.gtk.Private.RemoteVolumeMonitor",
         "MountPreUnmount",
         g_variant_new_parsed(
             "('org.gtk.vfs.UDisks2VolumeMonitor', '0x1', ('0x1', 'STICK', '', '', '', %s, true, "
             "'0x2', @as [], '', @a{sv} {}))",
             address));
  }

  /// As the disk service does for everybody, such as KDE: a job appears while it tries.
  void try_at_once(const char* device, const char* operation = "filesystem-unmount") {
    show_job(system_, device, operation);
  }
  /// Any account can say something on the system's bus.
  void pretend_to_try(const char* device) { show_job(somebody_, device, "filesystem-unmount"); }

 private:
  struct Bus {
    explicit Bus(const char* variable) : variable(variable) {
      g_test_dbus_up(daemon);
      ::setenv(variable, g_test_dbus_get_bus_address(daemon), 1);
    }
    ~Bus() {
      ::unsetenv(variable);
      // Unlike g_test_dbus_down, this does not wait until the shared connection of g_bus_get is
      // released.
      g_test_dbus_stop(daemon);
      g_object_unref(daemon);
    }
    const char* variable;
    GTestDBus* daemon = g_test_dbus_new(G_TEST_DBUS_NONE);
  };

  struct Service {
    Service(const Bus& bus, const char* name) {
      constexpr auto kFlags = static_cast<GDBusConnectionFlags>(
          G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT | G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
      // A connection of its own, not the shared one of g_bus_get, so each Service has its own
      // identity on the bus.
      connection = g_dbus_connection_new_for_address_sync(g_test_dbus_get_bus_address(bus.daemon), kFlags,
                                                          nullptr, nullptr, nullptr);
      g_autoptr(GVariant) named = g_dbus_connection_call_sync(
          connection, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName",
          g_variant_new("(su)", name, 0), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
      if (named == nullptr) throw std::runtime_error("the test's bus doesn't answer");
    }
    ~Service() { g_object_unref(connection); }
    GDBusConnection* connection;
  };

  static void emit(const Service& from, const char* path, const char* interface, const char* signal,
                   GVariant* told) {
    // Without a destination the signal goes to everybody who listens. The call takes over the
    // floating variant, so nobody has to release it.
    g_dbus_connection_emit_signal(from.connection, nullptr, path, interface, signal, told, nullptr);
    // Waits until the signal is written out; otherwise it could still be queued here when the
    // caller goes on.
    g_dbus_connection_flush_sync(from.connection, nullptr, nullptr);
  }

  static void show_job(const Service& from, const char* device, const char* operation) {
    // The device becomes part of an object path, so it may hold only letters, digits and
    // underscores, as in sdb1.
    const std::string path = std::string("/org/freedesktop/UDisks2/block_devices/") + device;
    emit(
        from, "/org/freedesktop/UDisks2", "org.freedesktop.DBus.ObjectManager", "InterfacesAdded",
        g_variant_new_parsed("(objectpath '/org/freedesktop/UDisks2/jobs/1', {'org.freedesktop.UDisks2.Job': "
                             "{'Operation': <%s>, 'Objects': <[%o]>}})",
                             operation, path.c_str()));
  }

  /// In this order: each becomes the session's bus when it starts.
  const Bus system_bus_{"DBUS_SYSTEM_BUS_ADDRESS"};
  const Bus session_bus_{"DBUS_SESSION_BUS_ADDRESS"};
  const Service session_{session_bus_, "org.gtk.vfs.UDisks2VolumeMonitor"};
  const Service system_{system_bus_, "org.freedesktop.UDisks2"};
  const Service somebody_{system_bus_, "test.Somebody"};
};
