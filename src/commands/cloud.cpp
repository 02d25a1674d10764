/*
 * Passes three look-ups on to the cloud service through the shared ApiClient: one for file hashes,
 * two for newer versions of the model and the signatures. Nothing is kept here.
 */
#include "commands/cloud.h"

#include "api/threat.h"
#include "api/updates.h"

namespace commands {

void add_cloud_commands(shell::Commands& commands) {
  using api::ApiClient;
  commands.add("api_lookup_hashes",
               [](Service<ApiClient> client, Arg<"hashes", std::vector<std::string>> hashes) {
                 return api::lookup_hashes(*client, hashes);
               });
  // The caller says which version it has; nothing here finds out which one is installed.
  commands.add("api_check_model_update",
               [](Service<ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return api::check_model_update(*client, current);
               });
  commands.add("api_check_signature_update",
               [](Service<ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return api::check_signature_update(*client, current);
               });
}

}  // namespace commands
