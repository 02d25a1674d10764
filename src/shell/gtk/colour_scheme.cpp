/*
 * Keeps GTK's dark preference in step with the desktop, from two sources. GNOME's own setting is
 * read at once, for a quick first guess; the settings portal is then asked over the session bus,
 * and its answer and later change signals decide from there on. Both portal paths end in apply().
 */
#include "shell/gtk/colour_scheme.h"

#include <gtk/gtk.h>

#include "shell/gtk/gnome_settings.h"
#include "shell/gtk/gobject.h"
#include "shell/gtk/session_bus.h"

namespace shell {

namespace {

constexpr const char* kPortal = "org.freedesktop.portal.Desktop";
constexpr const char* kPath = "/org/freedesktop/portal/desktop";
constexpr const char* kSettings = "org.freedesktop.portal.Settings";
constexpr const char* kNamespace = "org.freedesktop.appearance";
constexpr const char* kKey = "color-scheme";
constexpr guint32 kPrefersDark = 1;

void prefer_dark(bool dark) {
  constexpr const char* kDark = "gtk-application-prefer-dark-theme";
  GtkSettings* settings = gtk_settings_get_default();
  // Light is a reset, not FALSE, so GTK falls back to the value that it would have without the
  // program.
  if (dark) g_object_set(settings, kDark, TRUE, nullptr);
  else gtk_settings_reset_property(settings, kDark);
}

// Whatever is not an unsigned 32-bit 1 counts as no wish for dark, a value of another type
// included.
void apply(GVariant* scheme) {
  prefer_dark(g_variant_is_of_type(scheme, G_VARIANT_TYPE_UINT32) &&
              g_variant_get_uint32(scheme) == kPrefersDark);
}

/// At login, the portal may answer long after the first page is there.
void apply_gnomes_own() {
  const Owned<GSettings> interface = gnome_settings("org.gnome.desktop.interface", kKey);
  if (interface == nullptr) return;
  const OwnedText scheme(g_settings_get_string(interface.get(), kKey));
  if (std::string_view(scheme.get()) == "prefer-dark") prefer_dark(true);
}

void on_answer(GObject* bus, GAsyncResult* result, gpointer) {
  const OwnedVariant answer(g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr));
  // Without a portal, the guess from GNOME's setting stays.
  if (answer == nullptr) return;
  GVariant* inner = nullptr;
  g_variant_get(answer.get(), "(v)", &inner);
  OwnedVariant value(inner);
  // "Read" may wrap the value more than once: a number inside a variant inside the answer's own
  // variant takes one round to unwrap.
  while (g_variant_is_of_type(value.get(), G_VARIANT_TYPE_VARIANT))
    value.reset(g_variant_get_variant(value.get()));
  apply(value.get());
}

void on_change(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* change,
               gpointer) {
  const char *space, *key;
  GVariant* value = nullptr;
  g_variant_get(change, "(&s&sv)", &space, &key, &value);
  // The format lends `space` and `key` from `change`, but `value` comes as a new reference that
  // must be released.
  const OwnedVariant owned(value);
  if (std::string_view(key) == kKey) apply(value);
}

}  // namespace

void follow_colour_scheme() {
  apply_gnomes_own();
  session_bus::with([](GDBusConnection* bus) {
    // Subscribed before the value is read, so that a change in between is not missed.
    g_dbus_connection_signal_subscribe(bus, kPortal, kSettings, "SettingChanged", kPath, kNamespace,
                                       G_DBUS_SIGNAL_FLAGS_NONE, on_change, nullptr, nullptr);
    // G_MAXINT means no time limit, as a portal that is still starting may answer late.
    g_dbus_connection_call(bus, kPortal, kPath, kSettings, "Read", g_variant_new("(ss)", kNamespace, kKey),
                           G_VARIANT_TYPE("(v)"), G_DBUS_CALL_FLAGS_NONE, G_MAXINT, nullptr, on_answer,
                           nullptr);
  });
}

}  // namespace shell
