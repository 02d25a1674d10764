#include "engine/scan_findings.h"

#include "base/logging.h"
#include "db/database.h"
#include "db/findings.h"
#include "engine/path_rules.h"
#include "platform/accounts.h"

namespace engine {

namespace {

void tell_if_unwritten(const Result<>& report) {
  if (!report.ok()) logging::error("Failed to persist reported threat: {}", report.error().display());
}

}  // namespace

void ScanFindings::record(types::Detection detection, types::Verdict verdict) {
  if (stop_.stop_requested()) return;
  // The look at the file may be minutes old, and the person may have decided on it since.
  if (services_.store.allows(detection)) return;
  const bool is_reported = join_report(detection);
  const types::ThreatInfo& threat = detection.threat;
  const std::string source = "scan:" + scan_type_;
  const bool is_system_file = is_operating_system_path(detection.file.native());
  const bool is_to_go = verdict == types::Verdict::Malicious && !is_system_file;
  // Somebody else may have quarantined the file since the look at it.
  const bool took_it = is_to_go && services_.quarantine(detection, source);
  const bool quarantined = took_it || services_.store.has_taken(threat.path, threat.detected_at);
  if (!quarantined) {
    if (services_.store.allows(detection)) return;  // meanwhile it may have been taken, and given back
    if (platform::may_be_another_accounts(detection.file) && ++of_others_ > kMostOfOthers) return;
    logging::warn("Reported without quarantine ({}): {} at {}", threat.verdict, threat.name, threat.path);
    if (!is_reported) {
      tell_if_unwritten(
          services_.store.insert_threat(threat, source, db::actions::kReported, detection.sha256));
    }
  }
  if (took_it) ++quarantined_;  // whoever else took it has counted it
  if (const auto state = services_.state.scan.lock_anyway(); !stop_.stop_requested()) {
    if (quarantined) state->quarantined_ids.insert(threat.id);
    else if (!is_system_file) state->reviewable_ids.emplace(threat.id, detection);
    state->threats.push_back(threat);
  }
  threats_.push_back(std::move(detection.threat));
}

void ScanFindings::record_all(std::vector<types::Detection> detections) {
  for (types::Detection& detection : detections) {
    record(std::move(detection), types::Verdict::Suspicious);
  }
}

bool ScanFindings::join_report(types::Detection& detection) {
  types::ThreatInfo& threat = detection.threat;
  const bool is_recheck = scan_type_ == "recheck";
  services_.store.follow_content(detection);
  const auto report = services_.store.open_report(
      threat.path, is_recheck ? std::nullopt : std::optional<std::string_view>(threat.name));
  // Real-time protection may have reported the file since this scan looked at it. With a second report, the
  // newest would not be the last, and it would still stand when the other was decided on. One from the
  // future is of a clock that ran ahead.
  const bool is_newer = report && report->detected_at > threat.detected_at &&
                        report->detected_at <= times::rfc3339(times::now());
  if (!report || !(is_recheck || is_newer || db::is_as_reported(*report, detection.sha256))) return false;
  threat.id = report->id;
  if (!is_newer) tell_if_unwritten(services_.store.renew_report(threat.id, detection));
  return true;
}

void ScanFindings::close_earlier(const Rechecks& rechecks) const {
  close(rechecks.cleared(), db::actions::kCleared, "checked again and found clean");
  close(rechecks.allowed(), db::actions::kAllowed, "excluded or trusted by now");
}

void ScanFindings::close(const std::vector<std::string>& findings, std::string_view action,
                         std::string_view why) const {
  if (findings.empty()) return;
  const Result<uint64_t> closed = services_.store.close_findings(findings, action);
  if (closed.ok()) logging::info("{} earlier finding(s) {}", *closed, why);
  else logging::warn("Could not close re-checked findings: {}", closed.error().display());
}

}  // namespace engine
