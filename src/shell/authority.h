#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace shell {

/// Decides which page may call which command. The program's own commands have bare names and are open to its
/// own pages; the shell's have names like "plugin:window|hide" and are open only where granted. Pages from
/// elsewhere get nothing.
class Authority {
 public:
  /// Grants a shell command to the program's own pages in the window of this label.
  void grant(const std::string& command, const std::string& window) { windows_[command].insert(window); }

  bool allows(const std::string& command, const std::string& window, bool own_page) const;

 private:
  std::map<std::string, std::set<std::string>> windows_;
};

bool is_shell_command(std::string_view command);

}  // namespace shell
