#include "platform/firewall.h"

#include <algorithm>
#include <sstream>

#include "base/files.h"
#include "base/text.h"
#include "platform/hidden.h"
#include "platform/linux/firewall_rules.h"
#include "platform/linux/system_units.h"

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
  if (!std::filesystem::exists(root / "usr/sbin/ufw", ignored)) return FirewallState::Disabled;
  const std::string enabled = setting(root / "etc/ufw/ufw.conf", "ENABLED");
  const std::string incoming = setting(root / "etc/default/ufw", "DEFAULT_INPUT_POLICY");
  if (enabled.empty() || incoming.empty()) return FirewallState::Unknown;
  return enabled == "yes" && incoming != "accept" ? FirewallState::Enabled : FirewallState::Disabled;
}

/// Asks without starting it, and without asking the person for a password. Of this tool's verbs only "call"
/// heeds both.
FirewallState firewalld_state(const std::filesystem::path& root) {
  const std::string name = "org.fedoraproject.FirewallD1";
  const auto answer = hidden::output_within(
      {"busctl",
       {"--system", "--auto-start=no", "--allow-interactive-authorization=no", "call", name,
        "/org/fedoraproject/FirewallD1", "org.freedesktop.DBus.Properties", "Get", "ss", name, "state"}},
      std::chrono::seconds(5));
  const std::string_view state = answer ? text::trim(answer->standard_output) : "";
  if (state == "v s \"RUNNING\"") return FirewallState::Enabled;
  std::error_code ignored;
  const bool may_run =
      !state.empty() || (!answer && std::filesystem::exists(root / "usr/sbin/firewalld", ignored));
  return may_run ? FirewallState::Unknown : FirewallState::Disabled;
}

/// A service that puts in the rules of a file when the computer starts.
FirewallState state_of_rules(const std::string& service, const std::filesystem::path& rules,
                             const std::filesystem::path& root) {
  const std::optional<UnitState> unit = state_of_unit(service, root);
  if (unit && !unit->is_active) return FirewallState::Disabled;
  const std::optional<bool> blocks = unit ? blocks_anything(root / rules, root) : std::nullopt;
  if (!blocks) return FirewallState::Unknown;
  return *blocks ? FirewallState::Enabled : FirewallState::Disabled;
}

}  // namespace

FirewallState firewall_state(const std::filesystem::path& root) {
  const FirewallState states[] = {
      ufw_state(root), firewalld_state(root), state_of_rules("nftables.service", "etc/nftables.conf", root),
      state_of_rules("netfilter-persistent.service", "etc/iptables/rules.v4", root)};
  for (const FirewallState one_is : {FirewallState::Enabled, FirewallState::Unknown}) {
    if (std::ranges::find(states, one_is) != std::end(states)) return one_is;
  }
  return FirewallState::Disabled;
}

}  // namespace platform
