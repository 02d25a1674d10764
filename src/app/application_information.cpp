/*
 * Registers three commands without arguments that tell a page the program's version, whether a
 * cloud service is present, and the fixed install source "direct".
 */
#include "app/application_information.h"

#include "api/client.h"
#include "base/version.h"

namespace app {

void add_application_information_commands(shell::Commands& commands) {
  commands.add("get_app_version", [] { return std::string(kVersion); });
  commands.add_immediate("has_cloud_service", [] { return api::has_cloud_service(); });
  commands.add_immediate("get_install_source", [] { return std::string("direct"); });
}

}  // namespace app
