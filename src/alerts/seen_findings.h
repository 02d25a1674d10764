#pragma once

#include <vector>

#include "db/remembered.h"
#include "db/threat_log.h"

namespace alerts {

/// Tells findings that are news from those that were seen before. A finding may be noted long after it was
/// made, and while the clock was wrong, so it is its id that counts. Its time only keeps away what is old all
/// the same, as when another log is read for the first time.
class SeenFindings {
 public:
  /// How many of the newest findings a look brings; more only while all of them are news.
  static constexpr uint32_t kLookedAt = 2000;

  explicit SeenFindings(const std::shared_ptr<db::Database>& store)
      : stored_mark_(store, "alerts_last_seen"), stored_ids_(store, "alerts_seen_ids") {}

  /// In their order. Fails with the store.
  Result<std::vector<db::ThreatLogEntry>> news_among(const std::vector<db::ThreatLogEntry>& newest,
                                                     times::Time now);
  /// From now on these have been seen, those of news_among().
  void note(const std::vector<db::ThreatLogEntry>& newest, times::Time now);

 private:
  Result<> recall(times::Time now);
  bool has_seen(const db::ThreatLogEntry& finding) const;

  db::Remembered stored_mark_;
  db::Remembered stored_ids_;

  /// When the newest finding that was seen was made.
  std::optional<times::Time> mark_;
  /// Those seen last stand last, and of these the newest.
  std::vector<std::string> ids_;
  std::unordered_set<std::string> known_;
  /// Where none are kept yet, everything up to the mark was seen.
  bool has_ids_ = false;
};

}  // namespace alerts
