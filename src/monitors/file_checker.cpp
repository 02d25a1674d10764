/*
 * Examines one file at a time for real-time protection. check() scans the file, lets the cloud
 * check replace the result, and hands a threat to handle(), which quarantines or reports it. Both
 * count into the shared statistics under their lock. The answer tells whether the file is settled:
 * false means that a malicious file is still in its place.
 */
#include "monitors/file_checker.h"

#include "base/logging.h"
#include "db/database.h"
#include "engine/path_rules.h"
#include "engine/vault.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using types::Verdict;

constexpr auto kBetweenSavedStats = 60s;
const std::string kSource = "realtime";

}  // namespace

bool FileChecker::check(const std::filesystem::path& path, const std::stop_token& stop) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  // A file whose facts can't be had, that is not regular, or that the vault takes as restored, is
  // settled without a scan and isn't counted.
  if (!facts.ok() || !facts->is_regular || with_.vault->take_restored(path)) return true;
  engine::FileScanResult result = engine::scan_file(path, {.cache = with_.cache.get(),
                                                           .store = with_.store.get(),
                                                           .rules = with_.rules.get(),
                                                           .classifier = with_.classifier.get(),
                                                           .stop = stop});
  result = cloud_.check(path, std::move(result), Moment::clock::now());
  const bool is_settled =
      !result.threat ||
      handle({*result.threat, result.hashes ? result.hashes->sha256 : "", path}, result.verdict);
  count_file();
  return is_settled;
}

/// A finding that is reported already, and still open, is neither reported nor counted again.
bool FileChecker::handle(const engine::Detection& found, Verdict verdict) {
  const types::ThreatInfo& threat = found.threat;
  const bool is_reported = with_.store->has_open_report(threat.path, threat.name);
  // Files of the operating system are only reported, even when malicious; they count as settled.
  const bool is_to_go =
      verdict == Verdict::Malicious && !engine::is_operating_system_path(found.file.native());
  const bool is_quarantined = is_to_go && with_.quarantine(found, kSource);
  // When quarantine fails for a malicious file, the first check logs it and returns false; a
  // second one, with that report still open, logs nothing new but tries quarantine again.
  if (!is_quarantined && !is_reported) {
    const Result<> logged = with_.store->insert_threat(threat, kSource, "reported");
    if (!logged.ok()) logging::error("Failed to log real-time finding: {}", logged.error().display());
  }
  if (const auto stats = with_.state->stats.lock(); stats.ok()) {
    if (is_quarantined) ++(*stats)->threats_blocked;
    if (verdict == Verdict::Malicious && !is_reported) ++(*stats)->malware_detected;
    with_.store->update_app_stats(**stats).ignore();
  }
  logging::warn("Real-time protection: {} at {}{}", threat.verdict, threat.path,
                is_quarantined ? " — quarantined" : " — reported only");
  return is_quarantined || !is_to_go;
}

/// The store hears of it rarely: it is a number for the person, and files come by the thousand.
void FileChecker::count_file() {
  const auto stats = with_.state->stats.lock();
  if (!stats.ok()) return;
  ++(*stats)->files_monitored;
  const Moment now = Moment::clock::now();
  // Saved at second 0, a file at second 59 only raises the number in memory, and one at second 60
  // writes it. The statistics' lock is still held here, so it guards stats_saved_at_ too.
  if (now - stats_saved_at_ < kBetweenSavedStats) return;
  with_.store->update_app_stats(**stats).ignore();
  stats_saved_at_ = now;
}

}  // namespace monitors
