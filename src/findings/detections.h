#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "db/database.h"
#include "db/findings.h"
#include "protection_service/link.h"

/// Detections as the pages list them: the application's own, joined with the protection service's while it
/// carries the protection work.
namespace findings {

/// A row of the threat log with what the detection history shows beside it.
struct DetectionRow {
  db::ThreatLogEntry entry;
  /// Only for a reported file: whether it is still as it was found.
  std::optional<bool> still_there;
  /// "alert": an alert to look at. "check": a known threat left its place, so a full scan is advised.
  std::optional<std::string> review;
  bool reviewed = false;
  bool in_console = false;

  static constexpr auto fields = record::fields(record::flattened(&DetectionRow::entry),
                                                record::left_out("still_there", &DetectionRow::still_there),
                                                record::left_out("review", &DetectionRow::review),
                                                record::left_out("reviewed", &DetectionRow::reviewed),
                                                record::left_out("in_console", &DetectionRow::in_console));
};

/// A row for every entry, in their order. They come newest first.
std::vector<DetectionRow> with_presence(std::vector<db::ThreatLogEntry> entries, const db::Reviews& reviews,
                                        std::optional<times::Time> last_full_scan, times::Time now);
/// Unlike a finding, which asks for action, the history only says of a file that it left when it surely did:
/// what is no regular file counts as there.
bool still_there(const std::string& path, std::string_view detected_at, times::Time now);

struct JoinedDetections {
  std::vector<db::ThreatLogEntry> entries;
  /// The ids that the service knows.
  std::unordered_set<std::string> service_ids;
};
/// The service's detections and those of our own that it does not know; newest first, at most `limit`. Waits
/// for the service.
Result<JoinedDetections> detections_with_service_ids(db::Database& store,
                                                     protection_service::ServiceLink& link, uint32_t limit);
std::vector<db::ThreatLogEntry> merge_detections(std::vector<db::ThreatLogEntry> from_service,
                                                 std::vector<db::ThreatLogEntry> own, uint32_t limit);

/// One detection, while the service carries the protection work one of the newest 500. A Quarantine error
/// when the id is not among them.
Result<db::ThreatLogEntry> detection_row(db::Database& store, protection_service::ServiceLink& link,
                                         std::string_view id);

/// What was reviewed here and the service has listed but not marked: sorted, at most 50 at a time.
std::vector<std::string> reviews_to_hand_over(const std::unordered_set<std::string>& reviewed_here,
                                              const std::unordered_set<std::string>& reviewed_there,
                                              const std::unordered_set<std::string>& service_ids);

}  // namespace findings
