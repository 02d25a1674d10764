#pragma once

#include <optional>
#include <string>
#include <vector>

#include "console/program_reports.h"
#include "setup_checks/vulnerability_result.h"

namespace console {

/// One check of this computer, as its company's console shows it.
struct CheckReport {
  std::string id;
  std::string name;
  std::string category;
  /// "pass", "warning", "fail" or "unknown"
  std::string status;
  std::optional<std::string> severity;
  /// What was found.
  std::optional<std::string> description;
  std::optional<std::string> recommendation;

  static constexpr auto fields = record::fields(
      record::field("id", &CheckReport::id), record::field("name", &CheckReport::name),
      record::field("category", &CheckReport::category), record::field("status", &CheckReport::status),
      record::field("severity", &CheckReport::severity),
      record::field("description", &CheckReport::description),
      record::field("recommendation", &CheckReport::recommendation));
};

/// The first 50 checks of the computer's set-up.
std::vector<CheckReport> check_reports(const std::vector<setup_checks::VulnerabilityCheck>& checks);

/// Whether the shared programs are up to date. Nothing when none is shared, or when nobody knows of any.
std::optional<CheckReport> software_check_report(const std::vector<ProgramReport>& shared);

}  // namespace console
