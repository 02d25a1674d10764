/*
 * Copies the cloud service's count of known threats and the time of its last success into the
 * shared protection status. A background task and the update_definitions command both do so
 * through refresh.
 */
#include "engine/threat_database.h"

#include "base/clock.h"
#include "base/logging.h"
#include "base/text.h"
#include "engine/cloud_lookup.h"
#include "state/app_state.h"

namespace threat_database {

using namespace std::chrono_literals;

std::string label(uint64_t count) { return text::grouped(count) + " known threats"; }

Result<std::string> refresh(shell::App& app) {
  const auto client = app.find<api::ApiClient>();
  if (client == nullptr) return error::config("The app is still starting.");
  const engine::ThreatDatabase known = TRY(engine::threat_database(*client));
  // Locked only after the cloud has answered, so that the request holds up no other user of the
  // status. A failure before this line leaves the old facts in place.
  const auto protection = TRY(app.find<state::AppState>()->protection.lock());
  protection->known_threats = known.signatures;
  protection->definition_version = label(known.signatures);
  protection->last_definition_update = known.last_success_at.value_or("");
  return protection->definition_version;
}

Result<> start(shell::App& app) {
  return app.tasks().start("threat-facts", [&app](const std::stop_token& stop) {
    // The first wait takes 5 seconds and each later one an hour, also after a failure.
    for (std::chrono::seconds pause = 5s; system_clock().wait(stop, pause); pause = 1h) {
      const auto refreshed = refresh(app);
      if (refreshed.ok()) continue;
      logging::info("Threat database facts not refreshed: {}", refreshed.error().message);
    }
  });
}

void add_commands(shell::Commands& commands) {
  commands.add("update_definitions", [](shell::App& app) { return refresh(app); });
}

}  // namespace threat_database
