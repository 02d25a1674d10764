/*
 * Builds the detection history: joins the service's rows with the application's own, and works out
 * whether a file is still there and whether its row asks for a review. detections_with_service_ids
 * fetches both lists, drops our duplicates by id and lets merge_detections sort and cut the rest.
 * detection_row searches that joined list while the service is in charge, and the store otherwise.
 * with_presence relies on entries that come newest first.
 */
#include "findings/detections.h"

#include <algorithm>
#include <iterator>

#include "db/activity.h"

namespace findings {

using db::ThreatLogEntry;

std::vector<DetectionRow> with_presence(std::vector<ThreatLogEntry> entries, const db::Reviews& reviews,
                                        std::optional<times::Time> last_full_scan, times::Time now) {
  std::vector<DetectionRow> rows;
  rows.reserve(entries.size());
  std::unordered_set<std::string> seen_paths;
  for (ThreatLogEntry& entry : entries) {
    DetectionRow row{.entry = std::move(entry)};
    const bool is_alert = row.entry.action == db::actions::kAlerted;
    // The first row of a path is its newest, and only that one can count as gone; alerts don't
    // take the place. If a file was reported and later quarantined, the quarantined row claims the
    // path, so the older report is not counted as gone.
    const bool newest_of_path = !is_alert && seen_paths.insert(row.entry.path).second;
    if (row.entry.action == db::actions::kReported) {
      row.still_there = still_there(row.entry.path, row.entry.detected_at, now);
    }
    // still_there is empty for rows that are not reported ones, and an empty optional is not equal
    // to false.
    const bool gone = newest_of_path && row.still_there == false;
    row.review = db::needs_review(row.entry, gone, reviews, last_full_scan, now);
    row.reviewed = reviews.reviewed.contains(row.entry.id);
    row.in_console =
        is_alert && db::is_activity_type(row.entry.threat_type) && reviews.waiting_in_console(row.entry.id);
    rows.push_back(std::move(row));
  }
  return rows;
}

bool still_there(const std::string& path, std::string_view detected_at, times::Time now) {
  const auto facts = db::look_at_found(path);
  // An error other than the file being gone, such as one of access, is no proof that it left.
  if (!facts.ok()) return !files::is_gone(facts.error());
  return !facts->is_regular || !db::written_after_found(facts->modified, detected_at, now);
}

Result<JoinedDetections> detections_with_service_ids(db::Database& store,
                                                     protection_service::ServiceLink& link, uint32_t limit) {
  auto from_service = TRY(link.call<std::vector<ThreatLogEntry>>({"detections", {{"limit", limit}}}));
  std::unordered_set<std::string> service_ids;
  for (const ThreatLogEntry& entry : from_service) service_ids.insert(entry.id);

  std::vector<ThreatLogEntry> own = TRY(store.threat_log_rows(db::ThreatFilter::Everything, limit));
  std::erase_if(own, [&](const ThreatLogEntry& entry) { return service_ids.contains(entry.id); });
  return JoinedDetections{merge_detections(std::move(from_service), std::move(own), limit),
                          std::move(service_ids)};
}

std::vector<ThreatLogEntry> merge_detections(std::vector<ThreatLogEntry> from_service,
                                             std::vector<ThreatLogEntry> own, uint32_t limit) {
  std::vector<ThreatLogEntry> merged = std::move(from_service);
  std::ranges::move(own, std::back_inserter(merged));
  // Rows of the same time keep their order, the service's ahead of our own, so among them the cut
  // drops ours first.
  std::ranges::stable_sort(merged, std::greater(), &ThreatLogEntry::detected_at);
  if (merged.size() > limit) merged.resize(limit);
  return merged;
}

Result<ThreatLogEntry> detection_row(db::Database& store, protection_service::ServiceLink& link,
                                     std::string_view id) {
  constexpr uint32_t kNewest = 500;
  std::optional<ThreatLogEntry> found;
  if (link.delegated()) {
    auto rows = TRY(detections_with_service_ids(store, link, kNewest)).entries;
    const auto row = std::ranges::find(rows, id, &ThreatLogEntry::id);
    if (row != rows.end()) found = std::move(*row);
  } else {
    found = TRY(store.find_detection(id));
  }
  if (!found) return error::quarantine("That detection is not in the history.");
  return std::move(*found);
}

std::vector<std::string> reviews_to_hand_over(const std::unordered_set<std::string>& reviewed_here,
                                              const std::unordered_set<std::string>& reviewed_there,
                                              const std::unordered_set<std::string>& service_ids) {
  constexpr std::size_t kMost = 50;
  std::vector<std::string> ids;
  for (const std::string& id : reviewed_here) {
    if (service_ids.contains(id) && !reviewed_there.contains(id)) ids.push_back(id);
  }
  // The set has no order of its own; sorting before the cut makes equal sets give the same batch.
  // Of 120 ids, 50 go first, then 50 and 20 once reviewed_there holds the earlier ones.
  std::ranges::sort(ids);
  if (ids.size() > kMost) ids.resize(kMost);
  return ids;
}

}  // namespace findings
