#include "shell/gtk/notifications.h"

#include "shell/gtk/gobject.h"
#include "shell/gtk/session_bus.h"
#include "shell/tray_pictures.h"

namespace shell {

namespace {

GVariant* bytes(std::span<const uint8_t> data) {
  return g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, data.data(), data.size(), 1);
}

}  // namespace

void show_notification(const std::string& program, const std::string& title, const std::string& body) {
  session_bus::with([=](GDBusConnection* bus) {
    const Picture mark = tray_picture(48);
    GVariantDict hints;
    g_variant_dict_init(&hints, nullptr);
    g_variant_dict_insert(&hints, "image-data", "(iiibii@ay)", mark.side, mark.side, mark.side * 4, TRUE, 8,
                          4, bytes(mark.pixels));
    const OwnedText markup(g_markup_escape_text(body.c_str(), -1));
    GVariant* message = g_variant_new("(susssas@a{sv}i)", program.c_str(), 0, "", title.c_str(), markup.get(),
                                      nullptr, g_variant_dict_end(&hints), -1);
    g_dbus_connection_call(bus, "org.freedesktop.Notifications", "/org/freedesktop/Notifications",
                           "org.freedesktop.Notifications", "Notify", message, nullptr,
                           G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr, nullptr);
  });
}

}  // namespace shell
