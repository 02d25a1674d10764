#include "platform/desktop_proxy.h"

#include <gio/gio.h>
#include <optional>
#include <string_view>
#include <vector>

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

char** ask_settings(const std::string& url) {
  static GProxyResolver* const resolver = [] {
    g_log_set_writer_func(write_no_proxy, nullptr, nullptr);
    return has_settings() ? g_proxy_resolver_get_default() : nullptr;
  }();
  return resolver != nullptr ? g_proxy_resolver_lookup(resolver, url.c_str(), nullptr, nullptr) : nullptr;
}

/// The address of the script that decides by KDE's settings, empty when the network tells it; nothing when no
/// script decides.
std::optional<std::string> script_of_kde() {
  if (g_getenv("KDE_FULL_SESSION") == nullptr) return std::nullopt;
  constexpr const char* kGroup = "Proxy Settings";
  std::vector<std::string> folders = {g_get_user_config_dir()};
  for (const char* const* each = g_get_system_config_dirs(); *each != nullptr; ++each)
    folders.emplace_back(*each);
  for (const std::string& folder : folders) {
    g_autoptr(GKeyFile) settings = g_key_file_new();
    g_key_file_load_from_file(settings, (folder + "/kioslaverc").c_str(), G_KEY_FILE_NONE, nullptr);
    if (!g_key_file_has_key(settings, kGroup, "ProxyType", nullptr)) continue;
    const int type = g_key_file_get_integer(settings, kGroup, "ProxyType", nullptr);
    if (type == 3) return "";
    if (type != 2) return std::nullopt;
    g_autofree char* script = g_key_file_get_string(settings, kGroup, "Proxy Config Script", nullptr);
    return script == nullptr ? "" : script;
  }
  return std::nullopt;
}

/// Asks the process that carries out such scripts for GNOME. GLib would do it in this one, where a hostile
/// script takes all memory.
char** carry_out(const std::string& script, const std::string& url) {
  constexpr const char* kName = "org.gtk.GLib.PACRunner";
  g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  if (bus == nullptr) return nullptr;
  g_autoptr(GVariant) answer =
      g_dbus_connection_call_sync(bus, kName, "/org/gtk/GLib/PACRunner", kName, "Lookup",
                                  g_variant_new("(ss)", script.c_str(), url.c_str()), G_VARIANT_TYPE("(as)"),
                                  G_DBUS_CALL_FLAGS_NONE, G_MAXINT, nullptr, nullptr);
  char** proxies = nullptr;
  if (answer != nullptr) g_variant_get(answer, "(^as)", &proxies);
  return proxies;
}

/// Empty for none.
std::string first_proxy(const std::string& url) {
  const std::optional<std::string> script = script_of_kde();
  g_auto(GStrv) proxies = script ? carry_out(*script, url) : ask_settings(url);
  const std::string first = proxies != nullptr && proxies[0] != nullptr ? proxies[0] : "";
  // Without an address when nobody can carry out the script that decides.
  const bool is_address = first.find("://") != std::string::npos;
  return is_address && first != "direct://" ? first : "";
}

}  // namespace

std::string desktop_proxy(const std::string& url) {
  constexpr std::string_view kPlain = "http://", kSecure = "https://";
  std::string proxy = first_proxy(url);
  if (proxy.empty() || !url.starts_with(kSecure)) return proxy;
  // GLib adds the login of GNOME's settings only for plain http, and the same proxy wants it either way.
  std::string with_login = first_proxy(std::string(kPlain) + url.substr(kSecure.size()));
  const std::size_t login_end = with_login.rfind('@');
  const bool is_same =
      login_end != std::string::npos && proxy == std::string(kPlain) + with_login.substr(login_end + 1);
  return is_same ? with_login : proxy;
}

std::string environment_proxy(const std::string& url) {
  const auto first_set = [](std::initializer_list<const char*> names) -> std::string {
    for (const char* name : names) {
      if (const char* value = g_getenv(name); value != nullptr && *value != '\0') return value;
    }
    return "";
  };
  // A web server's visitors can set "HTTP_PROXY" for what it starts, so it counts nowhere.
  std::string proxy = url.starts_with("https://")
                          ? first_set({"https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"})
                          : first_set({"http_proxy", "all_proxy", "ALL_PROXY"});
  const std::string without = first_set({"no_proxy", "NO_PROXY"});
  if (proxy.empty()) return "";
  if (proxy.find("://") == std::string::npos) proxy.insert(0, "http://");
  g_auto(GStrv) parts = g_strsplit_set(without.c_str(), ", \t", -1);
  std::vector<char*> exceptions;
  for (char** part = parts; *part != nullptr; ++part) {
    if (std::string_view(*part) == "*") return "";
    if (**part != '\0') exceptions.push_back(*part);  // GLib heeds no name that stands after an empty one
  }
  exceptions.push_back(nullptr);
  // It only tells the exceptions: it would write out a proxy that it can't read, with its password.
  g_autoptr(GProxyResolver) resolver = g_simple_proxy_resolver_new("http://proxy", exceptions.data());
  g_auto(GStrv) proxies = g_proxy_resolver_lookup(resolver, url.c_str(), nullptr, nullptr);
  const bool is_exception = proxies == nullptr || g_strcmp0(proxies[0], "direct://") == 0;
  return is_exception ? "" : proxy;
}

}  // namespace platform
