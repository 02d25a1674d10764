#include "platform/desktop_proxy.h"

#include <gio/gio.h>
#include <string_view>

namespace platform {

namespace {

/// GLib warns of proxy settings that it can't read, and writes them out with their password.
GLogWriterOutput write_no_proxy(GLogLevelFlags level, const GLogField* fields, gsize count, gpointer) {
  for (const GLogField* field = fields; field != fields + count; ++field) {
    if (std::string_view(field->key) == "GLIB_DOMAIN" &&
        std::string_view(static_cast<const char*>(field->value)) == "GLib-Net")
      return G_LOG_WRITER_HANDLED;
  }
  return g_log_writer_default(level, fields, count, nullptr);
}

/// Where the desktop's settings are not installed, or not found, GLib would end the program.
bool has_settings() {
  GSettingsSchemaSource* installed = g_settings_schema_source_get_default();
  GSettingsSchema* proxy =
      installed ? g_settings_schema_source_lookup(installed, "org.gnome.system.proxy", TRUE) : nullptr;
  if (proxy != nullptr) g_settings_schema_unref(proxy);
  return proxy != nullptr;
}

/// nullptr when none can be asked.
GProxyResolver* resolver() {
  static GProxyResolver* const ours = [] {
    g_log_set_writer_func(write_no_proxy, nullptr, nullptr);
    return has_settings() ? g_proxy_resolver_get_default() : nullptr;
  }();
  return ours;
}

}  // namespace

std::string desktop_proxy(const std::string& url) {
  if (resolver() == nullptr) return "";
  g_auto(GStrv) proxies = g_proxy_resolver_lookup(resolver(), url.c_str(), nullptr, nullptr);
  const std::string first = proxies != nullptr && proxies[0] != nullptr ? proxies[0] : "";
  // Without an address when nobody can carry out the script that decides.
  const bool is_address = first.find("://") != std::string::npos;
  return is_address && first != "direct://" ? first : "";
}

}  // namespace platform
