/*
 * Gives pages the commands for stored settings, gaming mode and start at login. Settings pass
 * through a list of protected keys on reading and on writing. Gaming mode exists in the protection
 * service, the database and the running state: a change goes through them in that order, and the
 * state is filled from the database by a separate step at the start.
 */
#include "app/settings.h"

#include <algorithm>
#include <array>

#include "app/login_start.h"
#include "base/logging.h"
#include "db/database.h"
#include "protection_service/link.h"
#include "state/app_state.h"

namespace app {

namespace {

/// Secrets that pages may neither see nor change.
constexpr std::array<std::string_view, 3> kProtected = {"auth_token", "fleet_device_token",
                                                        "fleet_device_token_sealed"};

Result<std::map<std::string, std::string>> get_settings(db::Database& store) {
  auto settings = TRY(store.get_all_settings());
  // Removes the keys from the result only; the database keeps them, and an absent key is no error.
  for (const std::string_view key : kProtected) settings.erase(std::string(key));
  return settings;
}

Result<> set_setting(db::Database& store, const std::string& key, const std::string& value) {
  // The refusal comes before the database is touched, and names the key.
  if (std::find(kProtected.begin(), kProtected.end(), key) != kProtected.end()) {
    return error::config(key + " is not a setting the page can change");
  }
  return store.set_setting(key, value);
}

/// What the protection service must know is told to it first; a change that it refuses is not made.
Result<> set_gaming_mode(state::AppState& state, db::Database& store, protection_service::ServiceLink& link,
                         bool enabled) {
  // Without a service that carries the work, nobody needs telling and the change begins with the
  // database.
  if (link.delegated()) TRY(link.call({"gaming_mode", {{"enabled", enabled}}}));
  TRY(store.set_setting("gaming_mode", enabled ? "true" : "false"));
  // Comes last, so a failed call or write returns earlier and the running program keeps its old
  // mode.
  state.gaming_mode = enabled;
  logging::info("Gaming mode set to {}", enabled);
  return {};
}

/// The system's own text, without a prefix.
template <class T>
Result<T> in_plain_words(Result<T> result) {
  // A failure is rebuilt from its message alone, so callers no longer see its original kind.
  return result.ok() ? std::move(result) : error::config(result.error().message);
}

}  // namespace

Result<> recall_gaming_mode(shell::App& app) {
  const std::string stored = app.find<db::Database>()->setting_or("gaming_mode", "");
  // Only the exact text "true", as set_gaming_mode writes it, switches the mode on; a missing or
  // different value means off.
  app.find<state::AppState>()->gaming_mode = stored == "true";
  return {};
}

void add_settings_commands(shell::Commands& commands) {
  commands.add("get_settings", [](Shared<db::Database> store) { return get_settings(*store); });
  commands.add("set_setting",
               [](Shared<db::Database> store, Arg<"key", std::string> key, Arg<"value", std::string> value) {
                 return set_setting(*store, key, value);
               });
  // Reads the running state rather than the database, so the answer is right only after
  // recall_gaming_mode has run.
  commands.add("get_gaming_mode", [](Shared<state::AppState> state) { return state->gaming_mode.load(); });
  commands.add("set_gaming_mode",
               [](Shared<state::AppState> state, Shared<db::Database> store,
                  Shared<protection_service::ServiceLink> link,
                  Arg<"enabled", bool> enabled) { return set_gaming_mode(*state, *store, *link, enabled); });
  commands.add("get_autostart_enabled",
               [](shell::App& app) { return in_plain_words(login_start::is_enabled(app)); });
  // The return type must be spelled out, since "return {}" gives the compiler nothing to deduce it
  // from.
  commands.add("set_autostart_enabled", [](shell::App& app, Arg<"enabled", bool> enabled) -> Result<> {
    // A failure returns here, so the line below is logged only for a change that succeeded.
    TRY(in_plain_words(enabled ? login_start::enable(app) : login_start::disable(app)));
    logging::info("Autostart set to {}", *enabled);
    return {};
  });
}

}  // namespace app
