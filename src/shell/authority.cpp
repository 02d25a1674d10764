/*
 * Refuses pages from elsewhere first, lets bare command names through, and looks for a grant only
 * when the name starts with "plugin:".
 */
#include "shell/authority.h"

namespace shell {

bool Authority::allows(const std::string& command, const std::string& window, bool own_page) const {
  if (!own_page) return false;
  if (!is_shell_command(command)) return true;
  const auto grants = windows_.find(command);
  return grants != windows_.end() && grants->second.contains(window);
}

bool is_shell_command(std::string_view command) { return command.starts_with("plugin:"); }

}  // namespace shell
