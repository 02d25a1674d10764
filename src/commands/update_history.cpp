/*
 * Writes update events to the database and reads them back, newest requests and old ones alike
 * going straight to the store.
 */
#include "commands/update_history.h"

#include "db/database.h"

namespace commands {

void add_update_history_commands(shell::Commands& commands) {
  commands.add("log_update_event",
               [](Service<db::Database> store, Arg<"updateType", std::string> update_type,
                  Arg<"version", std::string> version, Arg<"description", std::string> description,
                  Arg<"status", std::string> status) {
                 return store->insert_update_history(*update_type, *version, *description, *status);
               });
  commands.add("get_update_history",
               [](Service<db::Database> store, Arg<"limit", std::optional<uint32_t>> limit) {
                 // Only a missing limit becomes 50: a limit of 0 is passed on as 0.
                 return store->get_update_history(limit->value_or(50));
               });
}

}  // namespace commands
