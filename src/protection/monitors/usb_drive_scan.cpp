/*
 * Scans one drive from the listing of its files to the closed entry in the history. The files are
 * listed first, then taken and examined one at a time; threats are settled as they are found, and
 * the counts gather in result_. Two signals steer this: the stop token ends the scan, while the
 * token from reading_ only makes it let go of the current file. However the scan ends, the cache
 * is saved, the statistics are raised and the entry is finished with one of three statuses.
 */
#include "protection/monitors/usb_drive_scan.h"

#include "base/ids.h"
#include "base/logging.h"
#include "db/database.h"
#include "engine/cache.h"
#include "engine/found_files.h"
#include "protection/monitors/drive_reading.h"
#include "protection/monitors/file_findings.h"

namespace monitors {

namespace {

class DriveScan {
 public:
  DriveScan(const std::filesystem::path& drive, const std::function<bool()>& is_mounted,
            const scans::Services& with, const Clock& clock, const std::stop_token& stop)
      : drive_(drive),
        is_mounted_(is_mounted),
        with_(with),
        stop_(stop),
        reading_(drive, is_mounted, clock, stop) {}

  void run() {
    logging::info("USB Guard: scanning drive {}", drive_.native());
    result_.started_at = times::rfc3339(started_);
    // Entered before the files are listed, so that the scan shows as under way. A failure here is
    // only logged, and the drive is scanned all the same.
    const auto row = with_.store->begin_scan(result_.scan_type, result_.started_at);
    if (!row.ok()) {
      logging::warn("USB Guard: could not show the scan of {} as under way: {}", drive_.native(),
                    row.error().display());
    }
    const std::string_view status = scan_files();
    with_.cache->save(*with_.store);
    // A scan that was cut short still adds what it quarantined and detected; only scans_completed
    // stays at 0.
    with_.store->add_to_stats(with_.state->stats, {.threats_blocked = quarantined_,
                                                   .malware_detected = new_malware_,
                                                   .scans_completed = status == kCompleted});
    // When begin_scan gave no row, a fresh id takes its place, so that finish_scan still has one
    // to record under.
    record(row.ok() ? *row : ids::uuid(), status);
    logging::info("USB Guard: scan complete for {} — {} files scanned, {} new confirmed malware",
                  drive_.native(), result_.files_scanned, new_malware_);
  }

 private:
  static constexpr std::string_view kCompleted = "completed";
  static constexpr std::string_view kStopped = "stopped";
  static constexpr std::string_view kRemoved = "drive_removed";

  /// How the scan ended.
  std::string_view scan_files() {
    engine::FoundFiles files;
    result_.skipped_folders =
        engine::walk(drive_, {.depth = 6}, files, [&] { return reading_.go_on(); }).skipped;
    // Must come before the files are taken: a walk that was told to stop may have listed only part
    // of the drive.
    if (stop_.stop_requested()) {
      logging::info("USB Guard: switched off while listing the files of {}", drive_.native());
      return kStopped;
    }
    // Kept for the log line below, since files.count() falls as files are taken.
    const uint64_t count = files.count();
    while (const auto file = files.take()) {
      const bool is_scanned = scan(*file);
      if (stop_.stop_requested()) {
        logging::info("USB Guard: switched off during the scan of {}", drive_.native());
        return kStopped;
      }
      if (!is_scanned) break;
    }
    // An empty list alone proves nothing, as a drive pulled out during the listing may leave one
    // too. So the scan counts as completed only if no file is left and the drive is still mounted;
    // an empty drive that is still there is completed.
    if (files.count() == 0 && is_mounted_()) return kCompleted;
    logging::info("USB Guard: {} was removed during its scan, after {} of {} files", drive_.native(),
                  result_.files_scanned, count);
    return kRemoved;
  }

  /// False when it was cut short: the drive is gone, or USB Guard is switched off.
  bool scan(const std::filesystem::path& file) {
    const engine::FileScanResult result = examine(file);
    // Comes before the counting, so that a file that failed because the drive vanished isn't
    // entered as not checked. On a drive that is still there, such a file counts both as scanned
    // and as not checked, and the scan goes on.
    if (stop_.stop_requested() || (result.not_checked && !is_mounted_())) return false;
    if (result.excluded) return true;
    ++result_.files_scanned;
    // A threat must come with hashes, which are read here without a check. A file with a threat
    // isn't counted as not checked.
    if (result.threat) settle({*result.threat, result.hashes->sha256, file}, result.verdict);
    else if (result.not_checked || engine::is_unseen_archive(file, result)) ++result_.not_checked;
    return true;
  }

  /// Begins anew with a file that it had to let go of.
  engine::FileScanResult examine(const std::filesystem::path& file) {
    // Each round asks for a new token, as a requested one stays requested. A result that came
    // while the token was requested may be incomplete and is dropped, unless the whole scan is
    // stopping: then it is returned, and scan() sees the stop.
    for (;;) {
      const std::stop_token let_go = reading_.go_on();
      engine::FileScanResult result = engine::scan_file(file, {.cache = with_.cache.get(),
                                                               .store = with_.store.get(),
                                                               .rules = with_.rules.get(),
                                                               .classifier = with_.classifier.get(),
                                                               .stop = let_go,
                                                               .is_removable = true});
      if (!let_go.stop_requested() || stop_.stop_requested()) return result;
    }
  }

  void settle(const types::Detection& found, types::Verdict verdict) {
    // The two outcomes are counted apart, and the threat enters the result whether or not its file
    // was quarantined.
    const FindingOutcome outcome = settle_finding(found, verdict, "usb", *with_.store, with_.quarantine);
    if (outcome.is_quarantined) ++quarantined_;
    if (outcome.is_new_malware) ++new_malware_;
    logging::warn("USB Guard: {} on removable drive: {} ({}){}", found.threat.verdict, found.threat.name,
                  found.file.native(), outcome.is_quarantined ? " — quarantined" : " — reported only");
    result_.threats.push_back(found.threat);
  }

  void record(const std::string& row, std::string_view status) {
    const times::Time ended = times::now();
    result_.completed_at = times::rfc3339(ended);
    const auto taken = std::chrono::duration_cast<std::chrono::seconds>(ended - started_).count();
    // Without the lower bound, a clock set back by 10 seconds would turn -10 into
    // 18446744073709551606.
    result_.duration_secs = static_cast<uint64_t>(std::max<int64_t>(taken, 0));  // the clock may be set
    const Result<> recorded = with_.store->finish_scan(row, result_, status);
    if (!recorded.ok()) {
      logging::warn("USB Guard: could not record the scan in history: {}", recorded.error().display());
    }
  }

  // These refer to the arguments of scan_drive, so a DriveScan must not outlive that call.
  const std::filesystem::path& drive_;
  const std::function<bool()>& is_mounted_;
  const scans::Services& with_;
  const std::stop_token& stop_;
  DriveReading reading_;
  const times::Time started_ = times::now();

  types::ScanResult result_{.scan_type = "usb"};
  uint64_t quarantined_ = 0;
  uint64_t new_malware_ = 0;
};

}  // namespace

void scan_drive(const std::filesystem::path& drive, const std::function<bool()>& is_mounted,
                const scans::Services& with, const Clock& clock, const std::stop_token& stop) {
  // With a stop already requested, nothing is entered into the history.
  if (!stop.stop_requested()) DriveScan(drive, is_mounted, with, clock, stop).run();
}

}  // namespace monitors
