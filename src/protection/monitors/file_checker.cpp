/*
 * Takes a changed file from scan to outcome in two halves. scan_changed() can run on several
 * threads and only yields a result; FileChecker::settle() takes that result on one thread, puts it
 * through the cloud check, has a finding quarantined or reported, and counts the file. A result
 * marked readable later, or a false from settle(), means that the file is not done with.
 */
#include "protection/monitors/file_checker.h"

#include "base/logging.h"
#include "base/panic.h"
#include "db/database.h"
#include "platform/accounts.h"
#include "platform/answering.h"
#include "protection/monitors/file_findings.h"
#include "quarantine/vault.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using types::Verdict;

constexpr auto kBetweenSavedStats = 60s;

using ScanResult = std::optional<engine::FileScanResult>;

ScanResult scan(const std::filesystem::path& path, const scans::Services& services,
                const std::stop_token& stop) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  if (!facts.ok() && files::may_pass(facts.error())) return engine::FileScanResult{.readable_later = true};
  // Only a regular file gets as far as the vault's question, so a missing file or a folder never
  // uses up a restored mark.
  if (!facts.ok() || !facts->is_regular || services.vault->take_restored(path)) return std::nullopt;
  try {
    return engine::scan_file(path, {.cache = services.cache.get(),
                                    .store = services.store.get(),
                                    .rules = services.rules.get(),
                                    .classifier = services.classifier.get(),
                                    .stop = stop});
  } catch (...) {
    report_panic();  // one odd file must not end the protection from all others
    return std::nullopt;
  }
}

ScanResult scan_anywhere(const std::filesystem::path& path, const scans::Services& services,
                         const std::stop_token& stop) {
  if (!platform::is_real_place_distant(path)) return scan(path, services, stop);
  // Captures by value, so the look has its own path and services and doesn't lean on the caller's
  // references.
  const auto look = [=](const std::stop_token& given_up) { return scan(path, services, given_up); };
  // When no value comes back, the file counts as readable later, and settle() returns false for it
  // instead of counting it as done.
  return platform::look_anywhere<ScanResult>(path, look, stop)
      .value_or(engine::FileScanResult{.readable_later = true});
}

}  // namespace

ScanResult scan_changed(const std::filesystem::path& path, const scans::Services& services,
                        ScannedUntil& scanned_until, const std::stop_token& stop) {
  ScanResult result;
  // If the scan is passed over, the lambda doesn't run and `result` stays empty, which the caller
  // sees as nothing to settle.
  scanned_until.scan_noted(path, stop, [&] { result = scan_anywhere(path, services, stop); });
  return result;
}

bool FileChecker::settle(const std::filesystem::path& path, engine::FileScanResult result) {
  // Comes before the cloud check and the count, so a file that is tried again is counted only once
  // it could be read.
  if (result.readable_later) return false;
  result = cloud_.check(path, std::move(result), Moment::clock::now(), changed_,
                        platform::may_be_another_accounts(path));
  // The hash may be missing even with a threat; the finding then carries an empty one.
  const bool is_settled =
      !result.threat ||
      handle({*result.threat, result.hashes ? result.hashes->sha256 : "", path}, result.verdict);
  count_file();
  return is_settled;
}

bool FileChecker::handle(const types::Detection& found, Verdict verdict) {
  const FindingOutcome outcome = settle_finding(found, verdict, "realtime", *with_.store, with_.quarantine);
  with_.store->add_to_stats(with_.state->stats, {.threats_blocked = outcome.is_quarantined,
                                                 .malware_detected = outcome.is_new_malware});
  logging::warn("Real-time protection: {} at {}{}", found.threat.verdict, found.threat.path,
                outcome.is_quarantined ? " — quarantined" : " — reported only");
  // A malicious file outside the system's own paths that could not be quarantined gives false. A
  // suspicious one is not to go, so reporting it is enough and gives true.
  return outcome.is_quarantined || !outcome.is_to_go;
}

/// The store hears of it rarely: it is a number for the person, and files come by the thousand.
void FileChecker::count_file() {
  // The lock is held only for this statement, so it is free again when save_counts() hands the
  // same statistics to the store.
  ++with_.state->stats.lock_anyway()->files_monitored;
  if (Moment::clock::now() - stats_saved_at_ >= kBetweenSavedStats) save_counts();
}

void FileChecker::save_counts() {
  with_.store->add_to_stats(with_.state->stats, {});
  // Starts the 60 s anew. What is counted after the last save stays in memory until the next one,
  // hence the call at the end.
  stats_saved_at_ = Moment::clock::now();
}

}  // namespace monitors
