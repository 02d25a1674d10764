#include "protection/monitors/file_findings.h"

#include "base/logging.h"
#include "engine/path_rules.h"

namespace monitors {

namespace {

/// A file that was written anew, or came back, is as open to a decision as before: its report would otherwise
/// count as that of a file which is gone.
Result<> keep_open(const db::ThreatLogEntry& report, const types::ThreatInfo& threat, db::Database& store) {
  if (db::found_file_there(report.path, report.detected_at)) return {};
  return store.renew_report(report.id, threat.detected_at);
}

}  // namespace

FindingOutcome settle_finding(const types::Detection& found, types::Verdict verdict,
                              const std::string& source, db::Database& store,
                              const engine::QuarantineThreat& quarantine, Alerts& alerts) {
  const auto& [path, name] = std::tie(found.threat.path, found.threat.name);
  const bool is_malicious = verdict == types::Verdict::Malicious;
  const auto report = store.open_report(path, name);
  const bool is_waiting = alerts.is_waiting(path, name);
  FindingOutcome outcome{.is_to_go = is_malicious && !engine::is_operating_system_path(found.file.native()),
                         .is_new_malware = is_malicious && !report && !is_waiting};
  outcome.is_quarantined = outcome.is_to_go && quarantine(found, source);
  if (outcome.is_quarantined) alerts.forget(path);
  if (outcome.is_quarantined || is_waiting) return outcome;
  const Result<> told =
      report ? keep_open(*report, found.threat, store) : alerts.raise(found.threat, source, "reported");
  if (!told.ok()) {
    logging::error("Failed to log {} finding: {}", source == "usb" ? "USB" : "real-time",
                   told.error().display());
  }
  return outcome;
}

}  // namespace monitors
