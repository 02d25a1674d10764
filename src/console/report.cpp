#include "console/report.h"

#include <algorithm>

#include "api/this_computer.h"
#include "base/text.h"
#include "base/version.h"
#include "console/shared_programs.h"
#include "db/quarantine_items.h"
#include "fleet/membership.h"
#include "fleet/reviews.h"
#include "fleet/settings.h"
#include "state/app_state.h"

namespace console {

namespace {

OsReport describe_system() {
  const api::OperatingSystem system = api::os_name_and_version();
  return {.name = system.name, .version = system.version, .arch = "x86_64"};
}

ProtectionReport describe(const types::ProtectionStatus& protection) {
  constexpr std::size_t kMostModules = 20;
  ProtectionReport report = {.status = text::cut(protection.overall_status, 20),
                             .score = state::ProtectionState::security_score_from(protection.modules),
                             .realtime = protection.real_time_protection};
  for (const types::ModuleStatus& module : protection.modules) {
    if (report.modules.size() == kMostModules) break;
    report.modules.push_back({text::cut(module.id, 40), text::cut(module.name, 80), module.status});
  }
  if (protection.findings) {
    report.alerts_to_review = protection.findings->alerts_to_review;
    report.to_check = protection.findings->to_check;
  }
  return report;
}

std::optional<std::string> last_scan_at(db::Database& store) {
  constexpr uint32_t kNewest = 5;
  for (const types::ScanHistoryEntry& scan : store.get_scan_history(kNewest).value_or({})) {
    if (scan.status != "checking") return text::cut(scan.started_at, 40);
  }
  return std::nullopt;
}

/// When the membership began, as the console says. It may name an earlier one, but who joins was promised
/// that nothing is told from before, so the later of this and the time of joining counts.
std::optional<times::Time> member_since(db::Database& store, times::Time now) {
  const auto since = times::parse_rfc3339(store.setting_or(fleet::settings::kMemberSince, ""));
  return since && *since <= now ? since : std::nullopt;
}

void tell_detections(FleetReport& report, db::Database& store, times::Time now) {
  const auto enrolled_at = store.get_setting(fleet::settings::kEnrolledAt);
  if (!enrolled_at.ok()) return;  // then no list of file states is better than an empty one
  const auto joined = times::parse_rfc3339(enrolled_at->value_or(""));
  auto known = threats_sent(store);
  if (joined) report.threats = threats_for_report(store, *joined, known);
  for (const ThreatReport& threat : report.threats) known.insert(sent_key(threat));
  report.reviewed_alerts = fleet::reviews_to_send(store, [&](const std::string& alert) {
    return known.contains(sent_key({.ref = alert, .action = std::string(db::actions::kReported)}));
  });
  const auto since = std::max(member_since(store, now), joined);
  report.file_states = since ? file_states(store, *since, known).optional() : std::vector<FileStateReport>();
}

void tell_checks_and_programs(FleetReport& report, const setup_checks::VulnerabilityResult& checks,
                              db::Database& store, times::Time now) {
  report.checks = check_reports(checks.checks);
  if (!checks.checks.empty()) report.checks_score = std::min(checks.score, 100U);
  const SharedPrograms shared = shared_programs(store);
  report.programs_shared = shared.agreed;
  if (!shared.programs) return;
  if (const auto check = software_check_report(*shared.programs)) report.checks.push_back(*check);
  if (is_news(*shared.programs, store, now)) report.programs = shared.programs;
}

/// Who joined while the clock ran ahead would tell of no threat until that time has come. Only once the
/// console has answered: before there is a network the clock may be behind, and an earlier time of joining
/// would tell the company what was found before it.
Result<> correct_time_of_joining(db::SettingsInHand& settings, times::Time now) {
  const auto joined = times::parse_rfc3339(TRY(settings.get(fleet::settings::kEnrolledAt)));
  if (!joined || *joined <= now) return {};
  return settings.set(fleet::settings::kEnrolledAt, times::rfc3339(now));
}

}  // namespace

FleetReport build_report(db::Database& store, KeptChecks& checks,
                         const std::optional<types::ProtectionStatus>& protection, const Clock& clock) {
  FleetReport report;
  // First, since this may take long, and the rest shall be new.
  tell_checks_and_programs(report, checks.latest(clock.now()), store, clock.now());
  report.hostname = api::hostname();
  report.os = describe_system();
  report.app = {.version = std::string(kVersion), .install_source = "direct"};
  if (protection) {
    report.app.definitions = text::cut(protection->definition_version, 40);
    report.protection = describe(*protection);
  }
  if (const auto stats = store.get_app_stats(); stats.ok()) report.stats = store.shown_stats(*stats);
  report.last_scan_at = last_scan_at(store);
  report.quarantine_count = store.get_quarantine_items().value_or({}).size();
  tell_detections(report, store, clock.now());
  report.action_results = action_results(store).value_or({});
  report.quick_fixes = fleet::quick_fixes(store);
  report.web_blocks = web_blocks(store);
  return report;
}

Result<> settle(db::SettingsInHand& settings, const FleetReport& report, times::Time now) {
  TRY(correct_time_of_joining(settings, now));
  if (report.programs) TRY(remember_programs_sent(settings, *report.programs, now));
  TRY(fleet::forget_sent_quick_fixes(settings, report.quick_fixes));
  TRY(forget_sent_web_blocks(settings, report.web_blocks));
  TRY(remember_threats_sent(settings, report.threats));
  // Another edition may have left them here, and this one never tells them.
  for (const char* key : {fleet::settings::kWatching, fleet::settings::kWatchingSent}) {
    if (!TRY(settings.get(key)).empty()) TRY(settings.set(key, ""));
  }
  return fleet::forget_sent_reviews(settings, report.reviewed_alerts);
}

}  // namespace console
