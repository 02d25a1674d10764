/*
 * Builds what the console is told about this computer's checks, in two independent ways. Set-up
 * checks are copied over one by one, with their texts cut to length. The shared programs become a
 * single check: they are sorted into an Outdated, and its counts and names decide status, severity
 * and wording. Programs without a usable status lead to an "unknown" report or to none at all.
 */
#include "console/check_reports.h"

#include <algorithm>
#include <fmt/ranges.h>

#include "base/text.h"
#include "console/threat_reports.h"

namespace console {

namespace {

using software::AppStatus;

constexpr std::size_t kLongestText = 300;

std::string status_word(setup_checks::CheckStatus status) {
  return text::ascii_lower(*record::to_json(status).as<std::string>());
}

/// The shared programs that need attention, and how many of them for which reason.
struct Outdated {
  /// The serious ones first.
  std::vector<std::string> names;
  std::size_t security_updates = 0;
  std::size_t unsupported = 0;
  std::size_t updates = 0;

  bool is_serious() const { return security_updates + unsupported > 0; }
};

// Programs with another status, or with none, are passed over. Say A has an update, B a security
// update and C is unsupported: the names become B, C, A, and each count is 1.
Outdated find_outdated(const std::vector<ProgramReport>& shared) {
  Outdated found;
  std::vector<std::string> less_serious;
  for (const ProgramReport& program : shared) {
    if (program.status == AppStatus::UpdateAvailable) {
      ++found.updates;
      less_serious.push_back(program.name);
    } else if (program.status == AppStatus::SecurityUpdate || program.status == AppStatus::EndOfLife) {
      ++(program.status == AppStatus::EndOfLife ? found.unsupported : found.security_updates);
      found.names.push_back(program.name);
    }
  }
  // Appended last because list_names names only the first few: the serious ones must not be the
  // ones left out.
  std::ranges::move(less_serious, std::back_inserter(found.names));
  return found;
}

// Takes its own copy, since it shortens the list. Seven names give the first five and "and 2
// more".
std::string list_names(std::vector<std::string> names) {
  constexpr std::size_t kNamed = 5;
  const std::size_t all = names.size();
  // Without the minimum, a shorter list would be filled up with empty names.
  names.resize(std::min(all, kNamed));
  const std::string named = fmt::format("{}", fmt::join(names, ", "));
  return all > kNamed ? fmt::format("{} and {} more", named, all - kNamed) : named;
}

// Two security updates and one plain update give "2 apps have a security update, 1 more has a
// newer version: A, B, C."
std::string describe(const Outdated& outdated) {
  if (outdated.names.empty()) return "Every installed app winget knows is up to date.";
  std::vector<std::string> counts;
  const auto count = [&](std::size_t number, const char* one, const char* several) {
    if (number > 0) counts.push_back(fmt::format("{} {}", number, number == 1 ? one : several));
  };
  if (outdated.is_serious()) {
    count(outdated.security_updates, "app has a security update", "apps have a security update");
    count(outdated.unsupported, "app is no longer supported", "apps are no longer supported");
    // "More" always has something to refer to: in this branch at least one of the two counts
    // before it is above zero.
    count(outdated.updates, "more has a newer version", "more have a newer version");
  } else {
    count(outdated.updates, "app has a newer version", "apps have a newer version");
  }
  return fmt::format("{}: {}.", fmt::join(counts, ", "), list_names(outdated.names));
}

}  // namespace

std::vector<CheckReport> check_reports(const std::vector<setup_checks::VulnerabilityCheck>& checks) {
  constexpr std::size_t kMost = 50;
  std::vector<CheckReport> reports;
  for (const setup_checks::VulnerabilityCheck& check : checks) {
    if (reports.size() == kMost) break;
    CheckReport& report = reports.emplace_back();
    report = {.id = text::cut(check.id, 40),
              .name = text::cut(check.name, 80),
              .category = text::cut(check.category, 60),
              .status = status_word(check.status),
              .severity = severity(check.severity),
              .recommendation = text::cut(check.recommendation, kLongestText)};
    // An empty description stays absent instead of being sent as an empty text.
    if (!check.description.empty()) report.description = text::cut(check.description, kLongestText);
  }
  return reports;
}

std::optional<CheckReport> software_check_report(const std::vector<ProgramReport>& shared) {
  if (shared.empty()) return std::nullopt;
  CheckReport report = {
      .id = "software_updates", .name = "Apps up to date", .category = "Software", .severity = "medium"};
  const auto has_status = [](const ProgramReport& program) { return program.status.has_value(); };
  // Must come before the next test, which takes a missing status for NotKnown and would drop the
  // report instead of saying "unknown".
  if (std::ranges::none_of(shared, has_status)) {
    report.status = "unknown";
    report.description = "Not checked yet: no check for app updates has answered on this laptop.";
    report.recommendation =
        "Open Quelvane, go to Software Updates, and select Check now: the page says what stopped the check, "
        "such as Windows' App Installer missing.";
    return report;
  }
  const auto tells_nothing = [](const ProgramReport& program) {
    return program.status.value_or(AppStatus::NotKnown) == AppStatus::NotKnown;
  };
  // Here some program was looked at, yet nothing is known of any, so there is nothing to pass or
  // fail.
  if (std::ranges::all_of(shared, tells_nothing)) return std::nullopt;

  const Outdated outdated = find_outdated(shared);
  // One plain update gives "warning" at medium severity; one unsupported app is enough for "fail"
  // at high.
  report.status = outdated.names.empty() ? "pass" : outdated.is_serious() ? "fail" : "warning";
  if (outdated.is_serious()) report.severity = "high";
  report.description = text::cut(describe(outdated), kLongestText);
  if (!outdated.names.empty()) {
    report.recommendation =
        "Open Quelvane, go to Software Updates, and update each app listed, there or from the app itself.";
  }
  return report;
}

}  // namespace console
