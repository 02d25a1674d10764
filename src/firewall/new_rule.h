#pragma once

#include <optional>
#include <string>

#include "base/result.h"

/// Checks of what a person writes into a rule, so that no firewall takes it for something else. Failures are
/// sentences for the person.
namespace firewall {

struct NewRule {
  std::string name;
  /// "in" or "out".
  std::string direction;
  /// "allow" or "block".
  std::string action;
  /// "TCP", "UDP" or "any".
  std::string protocol;
  /// "80,443,1000-2000"; nothing for all.
  std::optional<std::string> ports;
  /// Nothing for all.
  std::optional<std::string> program;
};

/// The rule as it was typed. Its first fault decides.
Result<NewRule> check_new_rule(const std::string& name, const std::string& direction,
                               const std::string& action, const std::string& protocol,
                               const std::string& ports, const std::string& program);

/// The name of a rule that exists, to be changed or deleted by it.
Result<> check_existing_rule_name(const std::string& name);

}  // namespace firewall
