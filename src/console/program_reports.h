#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/times.h"
#include "software/installed_program.h"
#include "software/software_check.h"

namespace console {

/// One installed program, as the company's console hears of it.
struct ProgramReport {
  std::string name;
  std::optional<std::string> version;
  std::optional<std::string> publisher;
  std::optional<std::string> installed_on;
  /// Not opened for 90 days.
  bool unused = false;
  /// What the last software check knows of it.
  std::optional<std::string> latest;
  std::optional<software::AppStatus> status;
  /// What is wrong with the installed version.
  std::optional<std::string> reason;

  static constexpr auto fields = record::fields(
      record::field("name", &ProgramReport::name), record::field("version", &ProgramReport::version),
      record::field("publisher", &ProgramReport::publisher),
      record::field("installed_on", &ProgramReport::installed_on),
      record::field("unused", &ProgramReport::unused), record::left_out("latest", &ProgramReport::latest),
      record::left_out("status", &ProgramReport::status), record::left_out("reason", &ProgramReport::reason));
};

/// Of the first 1000 programs.
std::vector<ProgramReport> program_reports(const std::vector<software::InstalledProgram>& programs,
                                           const std::optional<software::SoftwareCheck>& check,
                                           times::Time now);

/// One list of several, sorted by name: a program of the same name and version stands there once, with its
/// most pressing status.
std::vector<ProgramReport> merge_programs(const std::vector<std::vector<ProgramReport>>& lists);

}  // namespace console
