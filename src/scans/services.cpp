/*
 * Gathers from the app what scans need, and wraps the cloud lookup and the quarantine step as
 * functions that hold their own shared pointers. The result is all or nothing, so a caller that
 * gets a value needs no null checks of its own.
 */
#include "scans/services.h"

#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/cloud_lookup.h"
#include "engine/yara.h"
#include "quarantine/quarantine.h"

namespace scans {

std::optional<Services> Services::from_app(const shell::App& app) {
  const auto store = app.find<db::Database>();
  const auto vault = app.find<quarantine::QuarantineVault>();
  const auto client = app.find<api::ApiClient>();
  Services all{.state = app.find<state::AppState>(),
               .store = store,
               .vault = vault,
               .cache = app.find<engine::FileHashCache>(),
               .rules = app.find<engine::YaraEngine>(),
               .classifier = app.find<engine::AiEngine>(),
               .cloud =
                   [client](const auto& digests, std::stop_token stop) {
                     return engine::lookup_blocking(*client, digests, std::move(stop));
                   },
               .quarantine =
                   [store, vault](const types::Detection& found, std::string_view source) {
                     return quarantine::quarantine_threat(found, source, *store, *vault);
                   }};
  // Both functions are set even when they captured a null pointer, so testing them would prove
  // nothing; client, store and vault are tested instead.
  const bool has_all = all.state && store && vault && all.cache && all.rules && all.classifier && client;
  return has_all ? std::optional(std::move(all)) : std::nullopt;
}

}  // namespace scans
