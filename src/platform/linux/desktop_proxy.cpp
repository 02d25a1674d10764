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

GProxyResolver* resolver() {
  static GProxyResolver* const ours = [] {
    g_log_set_writer_func(write_no_proxy, nullptr, nullptr);
    return g_proxy_resolver_get_default();
  }();
  return ours;
}

}  // namespace

std::string desktop_proxy(const std::string& url) {
  g_auto(GStrv) proxies = g_proxy_resolver_lookup(resolver(), url.c_str(), nullptr, nullptr);
  const std::string first = proxies != nullptr && proxies[0] != nullptr ? proxies[0] : "";
  return first == "direct://" ? "" : first;
}

}  // namespace platform
