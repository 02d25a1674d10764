/*
 * Serves the activity log and the running totals to the window, and restores the totals at the
 * start. The totals live in AppState under a lock; recall_statistics fills them from the database,
 * so both have to be placed in the app before it runs.
 */
#include "app/activity.h"

#include "db/activity.h"
#include "db/database.h"
#include "protection_service/link.h"
#include "state/app_state.h"

namespace app {

namespace {

Result<types::AppStats> get_app_stats(state::AppState& state, db::Database& store,
                                      protection_service::ServiceLink& link) {
  // When the work is delegated, the totals come over the link, and neither the local state nor the
  // database is read.
  if (link.delegated()) return link.call<types::AppStats>({"app_stats"});
  // Copies the totals, so that the lock is free again before the database is asked.
  const types::AppStats stats = *TRY(state.stats.lock());
  return store.shown_stats(stats);
}

}  // namespace

Result<> recall_statistics(shell::App& app) {
  const auto stats = app.find<db::Database>()->get_app_stats();
  auto held = app.find<state::AppState>()->stats.lock();
  // If either side failed, the totals stay as they are and the start goes on.
  if (stats.ok() && held.ok()) **held = *stats;
  return {};
}

void add_activity_commands(shell::Commands& commands) {
  commands.add("get_activity_log", [](Shared<db::Database> store, Arg<"limit", uint32_t> limit) {
    return store->activity_log(limit);
  });
  commands.add("get_app_stats", [](Shared<state::AppState> state, Shared<db::Database> store,
                                   Shared<protection_service::ServiceLink> link) {
    return get_app_stats(*state, *store, *link);
  });
}

}  // namespace app
