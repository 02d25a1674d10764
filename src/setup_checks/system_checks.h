#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "platform/listening_ports.h"
#include "platform/setup_tools.h"
#include "setup_checks/vulnerability_result.h"

namespace setup_checks {

/// Whom the checks ask. Tests answer themselves.
struct Sources {
  /// A tool of the system; nothing when it can't start or takes too long.
  std::function<std::optional<std::string>(const hidden::Command&)> tool =
      [](const hidden::Command& command) { return platform::ask_setup_tool(command); };
  /// Where this computer takes connections from others.
  std::function<Result<std::set<uint16_t>>()> open_ports = [] { return platform::ports_open_to_others(); };
};

/// How this computer is set up: always the same twelve checks, in their order. Counts the temporary files of
/// the fullest of the folders. Takes up to a minute, but ends soon when asked to.
std::vector<VulnerabilityCheck> checks(const std::vector<std::filesystem::path>& temporary_folders,
                                       const std::stop_token& stop, const Sources& sources = {});

/// The checks as the person sees them, with their own temporary folder.
VulnerabilityResult check_system_vulnerabilities(const std::stop_token& stop);

}  // namespace setup_checks
