#include "protection/monitors/file_findings.h"

#include "base/logging.h"
#include "engine/path_rules.h"

namespace monitors {

FindingOutcome settle_finding(const types::Detection& found, types::Verdict verdict,
                              const std::string& source, db::Database& store,
                              const engine::QuarantineThreat& quarantine, Alerts& alerts) {
  const auto& [path, name] = std::tie(found.threat.path, found.threat.name);
  const bool is_malicious = verdict == types::Verdict::Malicious;
  const bool is_reported = store.has_open_report(path, name) || alerts.is_waiting(path, name);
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
