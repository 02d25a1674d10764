#include "firewall/commands.h"

#include "base/text.h"

namespace firewall {

namespace {

/// Whether a firewall could take this name for more than one rule, or for more than a name.
bool is_unsafe_rule_name(const std::string& name) {
  if (text::trim(name).empty() || text::same_ignoring_case(name, "all")) return true;
  for (std::size_t at = 0; at < name.size();) {
    const char32_t character = text::next_character(name, at);
    if (character == '"' || character < 0x20 || (character >= 0x7F && character < 0xA0)) return true;
  }
  return false;
}

/// Rules can't be changed here. The page shows the reason.
AppError refuse_rule_change(const std::string& name) {
  return error::config(is_unsafe_rule_name(name) ? "This rule's name cannot be passed to the system safely. "
                                                   "Change it in Windows Defender Firewall."
                                                 : "Firewall rule management is only supported on Windows.");
}

}  // namespace

void add_firewall_commands(shell::Commands& commands) {
  commands.add("delete_firewall_rule",
               [](Arg<"name", std::string> name) -> Result<> { return refuse_rule_change(name); });
  commands.add("toggle_firewall_rule",
               [](Arg<"ruleName", std::string> name, Arg<"enabled", bool>) -> Result<> {
                 return refuse_rule_change(name);
               });
  commands.add("toggle_firewall", [](Arg<"enabled", bool>) -> Result<> {
    return error::config("On a Mac, turn the firewall on or off in System Settings → Network → Firewall.");
  });
}

}  // namespace firewall
