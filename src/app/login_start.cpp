/*
 * Reads and changes the system's start-at-login entry. The entry is built anew from the
 * application's context on each call, so switching on, switching off and asking all mean the same
 * one. The step at program start first applies the default once, then repairs an entry whose
 * program is gone.
 */
#include "app/login_start.h"

#include <algorithm>

#include "base/logging.h"
#include "platform/start_at_login.h"

namespace login_start {

namespace {

constexpr const char* kMinimized = "--minimized";

platform::LoginItem item(const shell::App& app) {
  return {app.context().identifier, app.context().product_name, kMinimized};
}

}  // namespace

Result<bool> is_enabled(const shell::App& app) { return platform::starts_at_login(item(app)); }
Result<> enable(const shell::App& app) { return platform::start_at_login(item(app)); }
Result<> disable(const shell::App& app) { return platform::stop_starting_at_login(item(app)); }

bool started_at_login(const std::vector<std::string>& arguments) {
  return std::find(arguments.begin(), arguments.end(), kMinimized) != arguments.end();
}

void enable_once(const shell::App& app, db::Database& store) {
  constexpr std::string_view kDone = "autostart_defaulted";
  // The stored mark decides, not the entry itself, so a user who later switches start at login off
  // is not overruled at the next start.
  if (store.setting_or(kDone, "") == "1") return;
  const Result<> enabled = enable(app);
  if (!enabled.ok()) {
    logging::warn("Could not switch on start at login: {}", enabled.error().message);
    return;
  }
  // Unwritten, the next start switches it on again, which leaves the same registration.
  store.set_setting(kDone, "1").ignore();
  logging::info("Start at login switched on (default for an antivirus)");
}

Result<> start(shell::App& app) {
  enable_once(app, *app.find<db::Database>());
  // A failed query counts as "no" and leaves the entry alone. A failed repair is only logged, so
  // the start goes on.
  if (platform::starts_nothing_at_login(item(app)).value_or(false)) {
    const Result<> led = enable(app);
    if (!led.ok()) logging::warn("Start at login names a program that is gone: {}", led.error().message);
  }
  return {};
}

}  // namespace login_start
