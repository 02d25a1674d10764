#include "updates/commands.h"

#include "db/database.h"
#include "updates/data_updates.h"

namespace updates {

void add_update_commands(shell::Commands& commands) {
  commands.add("log_update_event",
               [](Service<db::Database> store, Arg<"updateType", std::string> update_type,
                  Arg<"version", std::string> version, Arg<"description", std::string> description,
                  Arg<"status", std::string> status) {
                 return store->insert_update_history(*update_type, *version, *description, *status);
               });
  commands.add("get_update_history",
               [](Service<db::Database> store, Arg<"limit", std::optional<uint32_t>> limit) {
                 return store->get_update_history(limit->value_or(50));
               });
  commands.add("api_check_model_update",
               [](Service<api::ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return check_model_update(*client, current);
               });
  commands.add("api_check_signature_update",
               [](Service<api::ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return check_signature_update(*client, current);
               });
}

}  // namespace updates
