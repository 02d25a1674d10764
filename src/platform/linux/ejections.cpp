/*
 * Waits on the calling thread for word that a drive is about to be unmounted, and calls back when
 * it comes. The drive's path is first turned into the two names under which it may be announced.
 * Two subscriptions, one on the session bus and one on the system bus, then feed a main context
 * made for this call, and their handlers compare what is announced with the listener they share. A
 * stop request cancels connecting and wakes the loop, after which the subscriptions end before the
 * context does.
 */
#include "platform/ejections.h"

#include <fmt/format.h>
#include <gio/gio.h>
#include <memory>
#include <string>
#include <string_view>

#include "platform/linux/mount_table.h"

namespace platform {

namespace {

struct Unref {
  void operator()(GMainContext* context) const { g_main_context_unref(context); }
};

// Both handlers get a pointer to this, so it has to outlive the subscriptions. An empty device
// matches nothing, as object paths begin with a slash.
struct Listener {
  /// As file managers name the drive, and as the system's disk service does.
  std::string address;
  std::string device;
  const std::function<void()>& tell;
};

std::string address_of(const std::filesystem::path& drive) {
  g_autofree char* address = g_filename_to_uri(drive.c_str(), nullptr, nullptr);
  return address != nullptr ? address : "";
}

/// "/dev/mapper/luks-1" leads to "/dev/dm-0", which is "dm_2d0" there. Empty for what lies on no device.
std::string device_of(const std::filesystem::path& drive) {
  const auto mounts = current_mounts();
  const Mount* const mount = mount_of(*mounts, drive);
  if (mount == nullptr || !mount->source.starts_with("/dev/")) return "";
  std::error_code unreadable;
  const std::filesystem::path device =
      std::filesystem::weakly_canonical(mount->source, unreadable).filename();
  std::string path = "/org/freedesktop/UDisks2/block_devices/";
  // Letters and digits stay, so "sda1" is unchanged; any other byte, the underscore included,
  // becomes an underscore and two hex digits. The cast keeps bytes from 0x80 up from counting as
  // negative.
  for (const char c : device.native()) {
    if (g_ascii_isalnum(c)) path += c;
    else path += fmt::format("_{:02x}", static_cast<unsigned char>(c));
  }
  return path;
}

/// GNOME's volume monitors, which Xfce and others have too, say so before they try.
void hear_volume_monitor(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* told,
                         gpointer data) {
  constexpr gsize kAddress = 5;  // among the facts of the drive
  const auto& listener = *static_cast<const Listener*>(data);
  // The r stands for a tuple of any make, so the count and the type of the field are checked
  // before it is read: five facts end at index 4 and are refused, six are enough.
  if (!g_variant_is_of_type(told, G_VARIANT_TYPE("(ssr)"))) return;
  g_autoptr(GVariant) drive = g_variant_get_child_value(told, 2);
  if (g_variant_n_children(drive) <= kAddress) return;
  g_autoptr(GVariant) address = g_variant_get_child_value(drive, kAddress);
  if (g_variant_is_of_type(address, G_VARIANT_TYPE_STRING) &&
      g_variant_get_string(address, nullptr) == listener.address)
    listener.tell();
}

/// The disk service shows its work while it tries.
void hear_disk_service(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* told,
                       gpointer data) {
  const auto& listener = *static_cast<const Listener*>(data);
  if (!g_variant_is_of_type(told, G_VARIANT_TYPE("(oa{sa{sv}})"))) return;
  g_autoptr(GVariant) added = g_variant_get_child_value(told, 1);
  g_autoptr(GVariant) job = g_variant_lookup_value(added, "org.freedesktop.UDisks2.Job", nullptr);
  const char* operation = nullptr;
  // Only the array is allocated; its strings, like the operation, belong to job and must not be
  // used after it.
  g_autofree const char** devices = nullptr;
  if (job == nullptr || !g_variant_lookup(job, "Operation", "&s", &operation) ||
      std::string_view(operation) != "filesystem-unmount" ||
      !g_variant_lookup(job, "Objects", "^a&o", &devices))
    return;
  if (g_strv_contains(devices, listener.device.c_str())) listener.tell();
}

/// The bus that others share here may have ended long ago.
GDBusConnection* connect(GBusType type, GCancellable* cancel) {
  // The second flag makes GIO greet the bus, which a message bus demands before it passes on
  // anything.
  constexpr auto kFlags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                            G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
  g_autofree char* address = g_dbus_address_get_for_bus_sync(type, cancel, nullptr);
  if (address == nullptr) return nullptr;
  return g_dbus_connection_new_for_address_sync(address, kFlags, nullptr, cancel, nullptr);
}

/// One signal of a bus, for as long as the object lives. There may be no such bus.
class Subscription {
 public:
  Subscription(GBusType type, GCancellable* cancel, const char* sender, const char* interface,
               const char* signal, GDBusSignalCallback hear, Listener& listener)
      : bus_(connect(type, cancel)) {
    if (bus_ == nullptr) return;
    // GIO calls hear in the context that is the thread's default at this moment, so that has to be
    // pushed before.
    id_ = g_dbus_connection_signal_subscribe(bus_, sender, interface, signal, nullptr, nullptr,
                                             G_DBUS_SIGNAL_FLAGS_NONE, hear, &listener, nullptr);
  }
  ~Subscription() {
    if (bus_ == nullptr) return;
    g_dbus_connection_signal_unsubscribe(bus_, id_);
    g_object_unref(bus_);
  }
  Subscription(const Subscription&) = delete;

 private:
  GDBusConnection* const bus_;
  guint id_ = 0;
};

}  // namespace

void listen_for_ejections(const std::filesystem::path& drive, const std::function<void()>& tell,
                          const std::stop_token& stop) {
  Listener listener{address_of(drive), device_of(drive), tell};
  const std::unique_ptr<GMainContext, Unref> context(g_main_context_new());
  g_autoptr(GCancellable) cancel = g_cancellable_new();
  // Runs on the thread that asks for the stop, or right here if that has already happened. A
  // wake-up that comes between the loop's check and its wait is kept, so the wait returns at once.
  const std::stop_callback at_the_end(stop, [&] {
    g_cancellable_cancel(cancel);
    g_main_context_wakeup(context.get());
  });
  g_main_context_push_thread_default(context.get());
  {
    const Subscription to_monitors(G_BUS_TYPE_SESSION, cancel, nullptr, "org.gtk.Private.RemoteVolumeMonitor",
                                   "MountPreUnmount", hear_volume_monitor, listener);
    // Other accounts speak on this bus, too.
    const Subscription to_disks(G_BUS_TYPE_SYSTEM, cancel, "org.freedesktop.UDisks2",
                                "org.freedesktop.DBus.ObjectManager", "InterfacesAdded", hear_disk_service,
                                listener);
    while (!stop.stop_requested()) g_main_context_iteration(context.get(), TRUE);
  }
  g_main_context_pop_thread_default(context.get());
}

}  // namespace platform
