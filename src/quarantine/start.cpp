#include "quarantine/start.h"

#include "db/database.h"
#include "platform/folders.h"
#include "quarantine/quarantine.h"

namespace quarantine {

Result<> open_quarantine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  auto vault = std::make_shared<QuarantineVault>(folder);
  TRY(app.tasks().run(TRY(settle_interrupted(app.find<db::Database>(), vault))));
  app.place(std::move(vault));
  return {};
}

}  // namespace quarantine
