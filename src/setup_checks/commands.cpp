/*
 * Registers the two commands by which a page runs the setup checks and asks for a fix; both pass
 * on the tasks' stop token, so stopping can cut the work short.
 */
#include "setup_checks/commands.h"

#include "setup_checks/system_checks.h"
#include "setup_checks/temporary_files.h"
#include "shell/app.h"

namespace setup_checks {

void add_setup_check_commands(shell::Commands& commands) {
  commands.add("check_vulnerabilities",
               [](shell::App& app) { return check_system_vulnerabilities(app.tasks().stopping()); });
  commands.add("fix_vulnerability", [](shell::App& app, Arg<"checkId", std::string> id) {
    return fix_vulnerability(id, app.tasks().stopping());
  });
}

}  // namespace setup_checks
