#include "commands/cloud.h"

#include "api/password_breach.h"
#include "api/threat.h"
#include "api/updates.h"
#include "shell/app.h"

namespace commands {

void add_cloud_commands(shell::Commands& commands) {
  using api::ApiClient;
  commands.add("api_lookup_hashes",
               [](Service<ApiClient> client, Arg<"hashes", std::vector<std::string>> hashes) {
                 return api::lookup_hashes(*client, hashes);
               });
  commands.add("api_check_model_update",
               [](Service<ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return api::check_model_update(*client, current);
               });
  commands.add("api_check_signature_update",
               [](Service<ApiClient> client, Arg<"currentVersion", std::string> current) {
                 return api::check_signature_update(*client, current);
               });
  commands.add("check_password_breach", [](shell::App& app, Arg<"passwordValue", std::string> password) {
    return api::check_password_breach(password, app.tasks().stopping());
  });
}

}  // namespace commands
