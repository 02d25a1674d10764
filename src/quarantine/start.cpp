/*
 * Puts the vault in place and starts the thread that settles what is under way, so the start
 * needn't wait for slow folders.
 */
#include "quarantine/start.h"

#include "base/logging.h"
#include "db/database.h"
#include "platform/folders.h"
#include "quarantine/quarantine.h"
#include "quarantine/under_way.h"

namespace quarantine {

namespace {

using namespace std::chrono_literals;

/// The life of a thread. What is under way may lie in folders that take their time.
void keep_settled(db::Database& store, QuarantineVault& vault, const std::stop_token& stop) {
  Result<> settled = settle_last_run(store, vault);
  if (!settled.ok()) logging::error("Not settled since the last run: {}", settled.error().display());
  // After a failure the next round comes within 5 seconds, otherwise within a day, or sooner once
  // `left_under_way` is raised. Tidying and comparing the list belong to the first round only.
  while (system_clock().wait(stop, settled.ok() ? 24h : 5s, {&left_under_way}))
    settled = settle_under_way(store, vault);
}

}  // namespace

Result<> open_quarantine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  // Shared, as the thread keeps it too and take() locks its weak_from_this().
  const auto vault = std::make_shared<QuarantineVault>(folder);
  app.place(vault);
  return app.tasks().start("quarantine",
                           [store = app.find<db::Database>(), vault](const std::stop_token& stop) {
                             keep_settled(*store, *vault, stop);
                           });
}

}  // namespace quarantine
