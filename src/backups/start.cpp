/*
 * Builds the shared backups, places them in the app, then opens them in a task.
 */
#include "backups/start.h"

#include "backups/backups.h"
#include "platform/folders.h"

namespace backups {

Result<> place_backups(shell::App& app) {
  const auto backups =
      std::make_shared<Backups>(TRY(platform::data_folder(app.context().identifier)),
                                app.find<protection_service::ServiceLink>(), app.tasks().stopping());
  app.place(backups);
  // The captured copy keeps the backups alive for the task.
  return app.tasks().run([backups] { backups->open_local(); });
}

}  // namespace backups
