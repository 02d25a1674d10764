#pragma once

#include <algorithm>
#include <cstdint>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

#include "engine/cloud_questions.h"
#include "engine/scan_run.h"

namespace engine {

/// What one scan does about what it finds. Once `stop` is requested it writes nothing more. One thread at a
/// time.
class ScanFindings {
 public:
  ScanFindings(std::string scan_type, const ScanServices& services, std::stop_token stop)
      : scan_type_(std::move(scan_type)), services_(services), stop_(std::move(stop)) {}

  /// Quarantines what is certainly malicious and reports everything else.
  void record(types::Detection detection, types::Verdict verdict);
  /// What only the cloud service knows is never certain.
  void record_all(std::vector<types::Detection> detections);
  /// Closes the findings of before that the scan has settled.
  void close_earlier(const Rechecks& rechecks) const;

  /// All that were recorded, once.
  std::vector<types::ThreatInfo> take_threats() { return std::exchange(threats_, {}); }
  /// How many files this scan has put into quarantine.
  uint64_t quarantined() const { return quarantined_; }
  /// Findings that were not told, since another account has too many.
  uint64_t passed_over() const { return of_others_ - std::min(of_others_, kMostOfOthers); }

 private:
  /// While a file waits as it was found, it keeps its report, which is of this look at it from now on. False
  /// when it has none, or has changed since: then this is news, but not to a re-check.
  bool join_report(types::Detection& detection);
  void close(const std::vector<std::string>& findings, std::string_view action, std::string_view why) const;

  const std::string scan_type_;
  const ScanServices& services_;
  const std::stop_token stop_;
  std::vector<types::ThreatInfo> threats_;
  uint64_t quarantined_ = 0;
  static constexpr uint64_t kMostOfOthers = 1000;
  /// Files that quarantine did not take, and another account may have put there.
  uint64_t of_others_ = 0;
};

}  // namespace engine
