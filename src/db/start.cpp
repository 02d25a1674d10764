/*
 * Opens the store in the app's data folder, places it in the app and hands it to a task that goes
 * on writing.
 */
#include "db/start.h"

#include "db/database.h"
#include "platform/folders.h"

namespace db {

Result<> open_store(shell::App& app) {
  const auto folder =
      TRY(error::or_tell("Failed to get app data dir", platform::data_folder(app.context().identifier)));
  auto store = Database::open(folder);
  if (!store.ok()) return error::config("Failed to init database: " + store.error().display());
  // Before the task starts, since its capture moves the handle out of the result.
  app.place(*store);
  return app.tasks().start("store", [store = *std::move(store)](const std::stop_token& stop) {
    store->go_on_writing(system_clock(), stop);
  });
}

}  // namespace db
