/*
 * Builds the one description that the shell runs the program from: names, main window, tray, page
 * policy, update source, page permissions and the page files. Most values are literals; the
 * version, the service address and the update key come from constants. The permissions are derived
 * from the window's label, so the window has to be described before them.
 */
#include "app/context.h"

#include "api/http.h"
#include "base/version.h"
#include "build_settings.h"

namespace app {

namespace {

/// What the pages may load, and from where: nothing but the program's own.
constexpr const char* kPagePolicy =
    "default-src 'self'; "
    "script-src 'self'; "
    "style-src 'self' 'unsafe-inline'; "
    "img-src 'self' data: blob:; "
    "font-src 'self'; "
    "connect-src 'self' ipc: http://ipc.localhost; "
    "object-src 'none'; "
    "base-uri 'self'; "
    "frame-src 'none'; "
    "frame-ancestors 'none'; "
    "form-action 'none'";

}  // namespace

shell::Context build_context(shell::Assets pages) {
  shell::Context context;
  context.product_name = "Quelvane";
  context.version = kVersion;
  context.identifier = "quelvane.desktop";
  context.package_name = "quelvane-desktop";
  context.description = "Quelvane — AI-Powered Antivirus & Endpoint Security";
  context.window = {.label = "main",
                    .title = "Quelvane",
                    .page = "index.html",
                    .width = 1200,
                    .height = 800,
                    // A Full HD screen at 200 % has little more.
                    .least_width = 720,
                    .least_height = 480,
                    .background = {10, 14, 26}};
  context.tray = {.id = "main-tray", .tooltip = "Quelvane"};
  context.page_policy = kPagePolicy;
  // The address is joined from plain strings, not formatted, so the double-braced names stay in it
  // exactly as written; nothing here fills them in.
  context.updater = {.endpoints = {api::http::configured_address("QUELVANE_API_BASE_URL", kServiceUrl) +
                                   "/api/v1/desktop/update/{{target}}/{{arch}}/{{current_version}}"
                                   "?bundle_type={{bundle_type}}"},
                     .public_key = std::string(kUpdatePublicKey)};
  // Reads the label set above. Moved before the window's description, it would tie the permissions
  // to whatever label a fresh context has.
  context.authority = page_permissions(context.window.label);
  context.assets = std::move(pages);
  return context;
}

}  // namespace app
