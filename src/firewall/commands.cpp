#include "firewall/commands.h"

#include "base/panic.h"
#include "firewall/network_scan.h"
#include "firewall/new_rule.h"
#include "platform/firewall.h"
#include "shell/app.h"
#include "shell/reveal.h"

namespace firewall {

namespace {

/// Whether it is on, for each kind of network.
struct FirewallStatus {
  bool domain_enabled = false;
  bool private_enabled = false;
  bool public_enabled = false;

  static constexpr auto fields =
      record::fields(record::field("domain_enabled", &FirewallStatus::domain_enabled),
                     record::field("private_enabled", &FirewallStatus::private_enabled),
                     record::field("public_enabled", &FirewallStatus::public_enabled));
};

/// Does the work; one that breaks off says so behind `words`.
template <class Work>
auto or_failed(const char* words, Work work) -> decltype(work()) {
  try {
    return work();
  } catch (...) {
    return error::config(words + report_panic());
  }
}

Result<FirewallStatus> status() {
  const platform::FirewallState state = platform::firewall_state();
  if (state == platform::FirewallState::Unknown)
    return error::config("Could not read the macOS firewall's state.");
  const bool on = state == platform::FirewallState::Enabled;
  return FirewallStatus{on, on, on};
}

AppError no_rule_changes() { return error::config("Firewall rule management is only supported on Windows."); }

}  // namespace

void add_firewall_commands(shell::Commands& commands) {
  commands.add("get_firewall_profile_status", [] { return or_failed("Failed: ", status); });
  // This system tells neither its rules nor its connections.
  commands.add("get_firewall_rules", [](Arg<"direction", std::optional<std::string>>) {
    reveal::remember("firewall", {});  // no rule, so no program whose folder may be opened
    return Json::Array();
  });
  commands.add("get_active_connections", [] { return Json::Array(); });
  commands.add("toggle_firewall", [](Arg<"enabled", bool>) -> Result<> {
    return error::config("On a Mac, turn the firewall on or off in System Settings → Network → Firewall.");
  });
  commands.add(
      "add_firewall_rule",
      [](Arg<"name", std::string> name, Arg<"direction", std::string> direction,
         Arg<"action", std::string> action, Arg<"protocol", std::string> protocol,
         Arg<"localPort", std::optional<std::string>> ports,
         Arg<"program", std::optional<std::string>> program) -> Result<> {
        TRY(check_new_rule(name, direction, action, protocol, ports->value_or(""), program->value_or("")));
        return no_rule_changes();
      });
  commands.add("delete_firewall_rule", [](Arg<"name", std::string> name) -> Result<> {
    TRY(check_existing_rule_name(name));
    return no_rule_changes();
  });
  commands.add("toggle_firewall_rule",
               [](Arg<"ruleName", std::string> name, Arg<"enabled", bool>) -> Result<> {
                 TRY(check_existing_rule_name(name));
                 return no_rule_changes();
               });

  // No page calls these.
  commands.add("get_local_ip", []() -> Result<std::string> { return TRY(local_ip()).text(); });
  commands.add("scan_network", [](shell::App& app) {
    return or_failed("Network scan failed: ", [&] { return scan_network(app.tasks().stopping()); });
  });
}

}  // namespace firewall
