/*
 * Gives the program's statistics, from the protection service when work is delegated, else from
 * the shared state as the database completes them for showing.
 */
#include "commands/statistics.h"

#include "db/database.h"
#include "protection_service/link.h"
#include "state.h"

namespace commands {

namespace {

Result<types::AppStats> get_app_stats(state::AppState& state, db::Database& store,
                                      protection_service::ServiceLink& link) {
  if (link.delegated()) return link.call<types::AppStats>({"app_stats"});
  // Copied, so that the lock is not held while the database works. A failed lock ends the command
  // with its error.
  const types::AppStats stats = *TRY(state.stats.lock());
  return store.shown_stats(stats);
}

}  // namespace

void add_statistics_commands(shell::Commands& commands) {
  commands.add("get_app_stats", [](Service<state::AppState> state, Service<db::Database> store,
                                   Service<protection_service::ServiceLink> link) {
    return get_app_stats(*state, *store, *link);
  });
}

}  // namespace commands
