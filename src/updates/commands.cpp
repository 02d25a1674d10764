/*
 * Registers the commands about updates, each a thin step to the object that does the work. The
 * history commands go to the database, the checks for newer models and signatures go through the
 * API client, and the program's own update goes to the UpdateState. The names inside Arg are those
 * the caller must send, so renaming one breaks its callers.
 */
#include "updates/commands.h"

#include "db/database.h"
#include "db/update_history.h"
#include "updates/data_updates.h"
#include "updates/release_notes.h"
#include "updates/update_state.h"

namespace updates {

void add_update_commands(shell::Commands& commands) {
  commands.add("log_update_event",
               [](Shared<db::Database> store, Arg<"updateType", std::string> update_type,
                  Arg<"version", std::string> version, Arg<"description", std::string> description,
                  Arg<"status", std::string> status) {
                 // Four strings in a row: the compiler won't notice if two of them change places.
                 return store->insert_update_history(*update_type, *version, *description, *status);
               });
  commands.add("get_update_history",
               [](Shared<db::Database> store, Arg<"limit", std::optional<uint32_t>> limit) {
                 // 50 entries when no limit is given. A limit that is given, even 0, is passed on
                 // as it is.
                 return store->get_update_history(limit->value_or(50));
               });
  commands.add("api_check_model_update",
               [](Shared<api::ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return check_model_update(*client, current);
               });
  commands.add("api_check_signature_update",
               [](Shared<api::ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return check_signature_update(*client, current);
               });
  // Gives the state as it stands, whereas update_check returns what a new check has found.
  commands.add("update_status", [](Shared<UpdateState> state) { return state->snapshot(); });
  commands.add("update_check", [](Shared<UpdateState> state) { return state->check(); });
  commands.add("update_download", [](Shared<UpdateState> state) { return state->download(); });
  commands.add("update_install", [](Shared<UpdateState> state) { return state->install(); });
  commands.add("update_set_auto_check", [](Shared<UpdateState> state, Arg<"enabled", bool> enabled) {
    // follow_feed reads this setting from the snapshot at each pass, so turning it off stops its
    // fetching but not its question whether a ready version is still offered.
    return state->set_auto_check(*enabled);
  });
  commands.add("update_dismiss_whats_new",
               [](Shared<UpdateState> state) { return state->dismiss_whats_new(); });
  commands.add("get_release_notes", [](Shared<api::ApiClient> client) { return get_release_notes(*client); });
}

}  // namespace updates
