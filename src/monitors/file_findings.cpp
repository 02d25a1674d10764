/*
 * Scans files with the engines that monitors share, and settles what was found. settle_finding()
 * asks the store whether the finding is known, tries quarantine, and raises an alert only for what
 * is new and still in place.
 */
#include "monitors/file_findings.h"

#include "base/logging.h"
#include "engine/path_rules.h"

namespace monitors {

engine::FileScanResult FileScanning::scan(const std::filesystem::path& file, std::stop_token stop) const {
  return engine::scan_file(file, {.cache = cache.get(),
                                  .store = store.get(),
                                  .rules = rules.get(),
                                  .classifier = classifier.get(),
                                  .stop = std::move(stop)});
}

FindingOutcome settle_finding(const engine::Detection& found, types::Verdict verdict,
                              const std::string& source, const FileScanning& with, Alerts& alerts) {
  const bool is_malicious = verdict == types::Verdict::Malicious;
  const bool told_before = with.store->has_open_report(found.threat.path, found.threat.name);
  FindingOutcome outcome{.is_new_malware = is_malicious && !told_before};
  // The order matters: quarantine is tried only after the verdict and the path have allowed it.
  outcome.quarantined = is_malicious && !engine::is_operating_system_path(found.file.native()) &&
                        with.quarantine(found, source);
  // A known finding is tried for quarantine each time, but stays silent if that fails. An alert
  // that fails is only logged; the outcome stays the same.
  if (outcome.quarantined || told_before) return outcome;
  if (const Result<> told = alerts.raise(found.threat, source, "reported"); !told.ok()) {
    logging::error("Failed to log {} finding: {}", source == "usb" ? "USB" : "real-time",
                   told.error().display());
  }
  return outcome;
}

}  // namespace monitors
