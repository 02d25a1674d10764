#include "platform/firewall.h"

#include <sstream>

#include "base/files.h"
#include "base/text.h"
#include "platform/hidden.h"

namespace platform {

namespace {

/// The value, in lower case, from a file that the shell reads: NAME=value or NAME="value", the last line
/// counts. Empty when there is none.
std::string setting(const std::filesystem::path& file, const std::string& name) {
  std::istringstream lines(files::read(file, 1024 * 1024).value_or(""));
  std::string value;
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with(name + "=")) continue;
    value = line.substr(name.size() + 1);
    value.erase(std::min(value.find_first_of(" \t\r#"), value.size()));
    std::erase_if(value, [](char c) { return c == '"' || c == '\''; });
  }
  return text::ascii_lower(value);
}

FirewallState ufw_state(const std::filesystem::path& root) {
  // Its configuration stays behind when it is removed.
  std::error_code ignored;
  if (!std::filesystem::exists(root / "usr/sbin/ufw", ignored)) return FirewallState::Unknown;
  const std::string enabled = setting(root / "etc/ufw/ufw.conf", "ENABLED");
  const std::string incoming = setting(root / "etc/default/ufw", "DEFAULT_INPUT_POLICY");
  if (enabled.empty() || incoming.empty()) return FirewallState::Unknown;
  return enabled == "yes" && incoming != "accept" ? FirewallState::Enabled : FirewallState::Disabled;
}

/// Asks without starting it, and without asking the person for a password. Of this tool's verbs only "call"
/// heeds both.
bool firewalld_runs() {
  const std::string name = "org.fedoraproject.FirewallD1";
  const auto answer = hidden::output_within(
      {"busctl",
       {"--system", "--auto-start=no", "--allow-interactive-authorization=no", "call", name,
        "/org/fedoraproject/FirewallD1", "org.freedesktop.DBus.Properties", "Get", "ss", name, "state"}},
      std::chrono::seconds(5));
  return answer && text::trim(answer->standard_output) == "v s \"RUNNING\"";
}

}  // namespace

FirewallState firewall_state(const std::filesystem::path& root) {
  const FirewallState ufw = ufw_state(root);
  return ufw != FirewallState::Enabled && firewalld_runs() ? FirewallState::Enabled : ufw;
}

}  // namespace platform
