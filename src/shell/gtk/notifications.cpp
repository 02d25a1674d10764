/*
 * Sends notifications to the desktop's service over D-Bus and turns clicks on them back into
 * pages. show() doesn't wait: on_answer() later files the page under the number that the service
 * returns, and on_signal() looks it up when a click arrives. The table is shared with each call
 * under way, so a late answer still finds it after the owner has gone.
 */
#include "shell/gtk/notifications.h"

#include <map>

#include "shell/gtk/gobject.h"
#include "shell/gtk/session_bus.h"
#include "shell/tray_pictures.h"

namespace shell {

namespace {

constexpr const char* kService = "org.freedesktop.Notifications";
constexpr const char* kPath = "/org/freedesktop/Notifications";
/// What a click on the notification itself is called, rather than on one of its buttons.
constexpr const char* kClick = "default";

GVariant* bytes(std::span<const uint8_t> data) {
  return g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, data.data(), data.size(), 1);
}

GVariant* message(const std::string& program, const Notification& notification) {
  const Picture mark = tray_picture(48);
  GVariantDict hints;
  g_variant_dict_init(&hints, nullptr);
  // The third number is the length of a row in bytes: a side of 48 gives 48 * 4 = 192. Then come
  // alpha, 8 bits per sample and 4 channels.
  g_variant_dict_insert(&hints, "image-data", "(iiibii@ay)", mark.side, mark.side, mark.side * 4, TRUE, 8, 4,
                        bytes(mark.pixels));
  GVariantBuilder actions;
  g_variant_builder_init(&actions, G_VARIANT_TYPE_STRING_ARRAY);
  g_variant_builder_add(&actions, "s", kClick);
  g_variant_builder_add(&actions, "s", "Open");
  // Services may read the body as markup, so ampersands and angle brackets in it are escaped; the
  // title is sent as it is.
  const OwnedText markup(g_markup_escape_text(notification.body.c_str(), -1));
  return g_variant_new("(susssas@a{sv}i)", program.c_str(), 0, "", notification.title.c_str(), markup.get(),
                       &actions, g_variant_dict_end(&hints), -1);
}

}  // namespace

/// The notifications that a person may still click, each with its page, by the number that the service gave
/// it.
struct Notifications::Shown {
  std::function<void(const std::string&)> click;
  std::map<guint32, std::string> pages;
  GDBusConnection* bus = nullptr;
  guint signals = 0;

  void listen(GDBusConnection* to) {
    // One subscription serves all notifications, so later calls do nothing.
    if (bus != nullptr) return;
    bus = to;
    signals = g_dbus_connection_signal_subscribe(bus, kService, kService, nullptr, kPath, nullptr,
                                                 G_DBUS_SIGNAL_FLAGS_NONE, on_signal, this, nullptr);
  }

  static void on_signal(GDBusConnection*, const char*, const char*, const char*, const char* signal,
                        GVariant* values, gpointer data) {
    Shown& shown = *static_cast<Shown*>(data);
    const std::string_view name = signal;
    guint32 number = 0;
    // The type is checked first, since g_variant_get() demands values that fit its format.
    if (name == "ActionInvoked" && g_variant_is_of_type(values, G_VARIANT_TYPE("(us)"))) {
      g_variant_get(values, "(u&s)", &number, nullptr);
      const auto clicked = shown.pages.find(number);
      // A number without a page is passed over. The action's name isn't read, as message() offers
      // just one.
      if (clicked != shown.pages.end()) shown.click(clicked->second);
    } else if (name == "NotificationClosed" && g_variant_is_of_type(values, G_VARIANT_TYPE("(uu)"))) {
      g_variant_get(values, "(uu)", &number, nullptr);
      shown.pages.erase(number);
    }
  }

  /// One on its way to the service.
  struct Sent {
    std::shared_ptr<Shown> shown;
    std::string page;
  };

  static void on_answer(GObject* bus, GAsyncResult* result, gpointer data) {
    // Takes the object back from the C callback, so that it is freed on the early return too.
    const std::unique_ptr<Sent> sent(static_cast<Sent*>(data));
    const OwnedVariant answer(g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr));
    if (answer == nullptr) return;
    guint32 number = 0;
    // Needs no type check: show() named "(u)" as the reply type, and GLib fails the call on
    // another.
    g_variant_get(answer.get(), "(u)", &number);
    sent->shown->pages[number] = sent->page;
  }
};

Notifications::Notifications(std::string program, std::function<void(const std::string&)> click)
    : program_(std::move(program)), shown_(std::make_shared<Shown>()) {
  shown_->click = std::move(click);
}

Notifications::~Notifications() {
  // The signal has only a plain pointer to Shown, which doesn't keep it alive, so the subscription
  // must end here.
  if (shown_->bus != nullptr) g_dbus_connection_signal_unsubscribe(shown_->bus, shown_->signals);
}

void Notifications::show(const Notification& notification) {
  // Captures copies and not this object, which may be gone when the bus arrives.
  session_bus::with([program = program_, shown = shown_, notification](GDBusConnection* bus) {
    shown->listen(bus);
    g_dbus_connection_call(bus, kService, kPath, kService, "Notify", message(program, notification),
                           G_VARIANT_TYPE("(u)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, Shown::on_answer,
                           new Shown::Sent{shown, notification.page});
  });
}

}  // namespace shell
