#include "protection/monitors/file_findings.h"

#include "base/logging.h"
#include "db/database.h"
#include "db/findings.h"
#include "engine/path_rules.h"

namespace monitors {

namespace {

/// A file that is written anew all day long is reported once. One that changes or comes back after a day is
/// news.
bool is_older_than_a_day(const db::ThreatLogEntry& report) {
  return times::parse_rfc3339(report.detected_at) < times::now() - std::chrono::days(1);
}

}  // namespace

FindingOutcome settle_finding(types::Detection found, types::Verdict verdict, const std::string& source,
                              db::Database& store, const engine::QuarantineThreat& quarantine) {
  const auto& [path, name] = std::tie(found.threat.path, found.threat.name);
  const bool is_malicious = verdict == types::Verdict::Malicious;
  store.follow_content(found);
  auto report = store.open_report(path, name);
  // Left as it is, it would count as that of a file which is gone.
  const bool is_outdated = report && !db::found_file_there(path, report->detected_at);
  if (is_outdated && is_older_than_a_day(*report)) report.reset();
  FindingOutcome outcome{.is_to_go = is_malicious && !engine::is_operating_system_path(found.file.native()),
                         .is_new_malware = is_malicious && !report};
  // It stays one finding, of which the person has heard already.
  if (report && !is_outdated) found.threat.id = report->id;
  outcome.is_quarantined = outcome.is_to_go && quarantine(found, source);
  if (outcome.is_quarantined) return outcome;
  if (store.allows(found)) return {};
  Result<> told;
  if (!report) told = store.insert_threat(found.threat, source, db::actions::kReported, found.sha256);
  else if (is_outdated || db::created_after_found(found.file, report->detected_at))
    told = store.renew_report(report->id, found);
  if (!told.ok()) {
    logging::error("Failed to log {} finding: {}", source == "usb" ? "USB" : "real-time",
                   told.error().display());
  }
  return outcome;
}

}  // namespace monitors
