#include "quarantine/start.h"

#include "base/logging.h"
#include "db/database.h"
#include "platform/folders.h"
#include "quarantine/quarantine.h"

namespace quarantine {

Result<> open_quarantine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  auto vault = std::make_shared<QuarantineVault>(folder);
  const auto settling = settle_interrupted(app.find<db::Database>(), vault);
  app.place(std::move(vault));
  if (settling.ok()) return app.tasks().run(*settling);
  // A damaged list of the quarantine must not leave the computer without protection.
  logging::error("What the last run left in quarantine is not settled: {}", settling.error().display());
  return {};
}

}  // namespace quarantine
