/*
 * Answers the page's command for installed programs with a list that has no entries.
 */
#include "software/installed_programs.h"

namespace software {

std::vector<InstalledProgram> installed_programs() { return {}; }

void add_installed_program_commands(shell::Commands& commands) {
  commands.add("list_installed_programs", [] { return installed_programs(); });
}

}  // namespace software
