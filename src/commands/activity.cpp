/*
 * Answers a request for the activity log from the database; the caller must give a limit.
 */
#include "commands/activity.h"

#include "db/database.h"

namespace commands {

void add_activity_commands(shell::Commands& commands) {
  commands.add("get_activity_log", [](Service<db::Database> store, Arg<"limit", uint32_t> limit) {
    return store->activity_log(limit);
  });
}

}  // namespace commands
