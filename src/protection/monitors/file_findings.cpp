#include "protection/monitors/file_findings.h"

#include "base/files.h"
#include "base/logging.h"
#include "engine/path_rules.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

/// Whether the log tells of this finding already. A report stands for the file as it was found: one that was
/// written since counts as gone, and nobody would hear of what stands there now. So the report follows a file
/// that changes all the time, and what comes a day later is told anew.
bool is_in_log(const types::Detection& found, db::Database& store) {
  const auto report = store.open_report(found.threat.path, found.threat.name);
  if (!report) return false;
  const auto facts = files::facts(found.file);
  const times::Time now = times::now();
  if (!facts.ok() || !db::written_after_found(facts->modified, report->detected_at, now)) return true;
  if (now - times::parse_rfc3339(report->detected_at).value_or(now) > 24h) return false;
  return store.renew_report(report->id, found.threat.detected_at).ok();
}

}  // namespace

FindingOutcome settle_finding(const types::Detection& found, types::Verdict verdict,
                              const std::string& source, db::Database& store,
                              const engine::QuarantineThreat& quarantine, Alerts& alerts) {
  const auto& [path, name] = std::tie(found.threat.path, found.threat.name);
  const bool is_malicious = verdict == types::Verdict::Malicious;
  const bool is_reported = is_in_log(found, store) || alerts.is_waiting(path, name);
  FindingOutcome outcome{.is_to_go = is_malicious && !engine::is_operating_system_path(found.file.native()),
                         .is_new_malware = is_malicious && !is_reported};
  outcome.is_quarantined = outcome.is_to_go && quarantine(found, source);
  if (outcome.is_quarantined) alerts.forget(path);
  if (outcome.is_quarantined || is_reported) return outcome;
  if (const Result<> told = alerts.raise(found.threat, source, "reported"); !told.ok()) {
    logging::error("Failed to log {} finding: {}", source == "usb" ? "USB" : "real-time",
                   told.error().display());
  }
  return outcome;
}

}  // namespace monitors
