#include "findings/threat_log.h"

#include <algorithm>

#include "base/logging.h"
#include "db/scan_history.h"

namespace findings {

namespace {

using protection_service::ReviewsSeen;
using protection_service::ServiceLink;

/// The longest list, but for what asks for a review.
constexpr uint32_t kMost = 500;

/// What the detection history is made of.
struct History {
  std::vector<db::ThreatLogEntry> entries;
  db::Reviews reviews;
  std::optional<times::Time> last_full_scan;
};

/// What may wait for a look must not go because much was found since, nor what people look at now.
Result<> add_older(std::vector<db::ThreatLogEntry>& entries, db::Database& store,
                   const std::optional<std::string>& opened,
                   std::initializer_list<db::ThreatFilter> may_wait) {
  std::unordered_set<std::string> listed;
  for (const db::ThreatLogEntry& entry : entries) listed.insert(entry.id);
  for (const db::ThreatFilter filter : may_wait) {
    for (db::ThreatLogEntry& entry : TRY(store.threat_log_rows(filter, db::kMostAlerts))) {
      if (listed.insert(entry.id).second) entries.push_back(std::move(entry));
    }
  }
  if (!opened || listed.contains(*opened)) return {};
  if (auto found = TRY(store.find_detection(*opened))) entries.push_back(*std::move(found));
  return {};
}

Result<History> own_history(db::Database& store, const std::optional<std::string>& opened) {
  History history;
  history.reviews.reviewed = TRY(store.reviewed_ids());
  history.reviews.waiting = TRY(store.console_waiting());
  history.entries = TRY(store.threat_log_rows(db::ThreatFilter::Everything, kMost));
  TRY(add_older(history.entries, store, opened, {db::ThreatFilter::Alerts, db::ThreatFilter::Reports}));
  history.last_full_scan = store.last_full_scan();
  return history;
}

/// Tells the service what was reviewed here while it did not listen.
void hand_over_reviews(ServiceLink& link, const std::vector<std::string>& ids) {
  for (const std::string& id : ids) {
    const Result<> told = link.call({"mark_reviewed", {{"id", id}}});
    if (!told.ok()) {
      logging::warn("A review made here did not reach the background service again: {}",
                    told.error().display());
    }
  }
}

Result<History> joined_history(db::Database& store, ServiceLink& link,
                               const std::optional<std::string>& opened) {
  const auto scans =
      link.call<std::vector<types::ScanHistoryEntry>>({"scan_history", {{"limit", 200}}}).value_or({});
  const auto seen = link.call<ReviewsSeen>({"reviews"});
  JoinedDetections detections = TRY(detections_with_service_ids(store, link, kMost));
  TRY(add_older(detections.entries, store, opened, {db::ThreatFilter::Alerts}));  // it has our reports

  db::Reviews reviews;
  reviews.reviewed = TRY(store.reviewed_ids());
  if (seen.ok()) {
    const std::unordered_set<std::string> reviewed_there(seen->reviewed.begin(), seen->reviewed.end());
    hand_over_reviews(link, reviews_to_hand_over(reviews.reviewed, reviewed_there, detections.service_ids));
    reviews.reviewed.insert(reviewed_there.begin(), reviewed_there.end());
    reviews.waiting = {seen->waiting_in_console.begin(), seen->waiting_in_console.end()};
  }
  return History{std::move(detections.entries), std::move(reviews), db::last_full_scan_of(scans)};
}

}  // namespace

Result<std::vector<types::ThreatInfo>> get_threat_log(db::Database& store, ServiceLink& link,
                                                      std::optional<uint32_t> limit) {
  const uint32_t wanted = limit.value_or(50);
  if (link.delegated()) {
    return link.call<std::vector<types::ThreatInfo>>({"threat_log", {{"limit", wanted}}});
  }
  return store.get_recent_threats(wanted);
}

Result<std::vector<db::Finding>> get_findings(db::Database& store, ServiceLink& link,
                                              std::optional<uint32_t> limit) {
  const uint32_t wanted = limit.value_or(20);
  if (link.delegated()) return link.call<std::vector<db::Finding>>({"findings", {{"limit", wanted}}});
  std::vector<db::Finding> findings = TRY(store.findings());
  const std::size_t most = std::min(wanted, kMost);
  if (findings.size() <= most) return findings;
  // Whoever is asked for a decision must see about what, however old it is.
  const auto waits = [](const db::Finding& finding) {
    return finding.state == db::FindingState::NeedsAction;
  };
  std::ranges::stable_partition(findings, waits);
  findings.resize(most);
  std::ranges::stable_sort(findings, db::comes_before, &db::Finding::entry);
  return findings;
}

Result<std::vector<DetectionRow>> get_detection_history(db::Database& store, ServiceLink& link,
                                                        std::optional<uint32_t> limit,
                                                        const std::optional<std::string>& opened) {
  History history =
      link.delegated() ? TRY(joined_history(store, link, opened)) : TRY(own_history(store, opened));
  std::vector<DetectionRow> rows =
      with_presence(std::move(history.entries), history.reviews, history.last_full_scan, times::now());
  const std::size_t wanted = std::min<std::size_t>({limit.value_or(100), kMost, rows.size()});
  const auto further = rows.begin() + static_cast<std::ptrdiff_t>(wanted);
  const auto stays = [&](const DetectionRow& row) {
    return row.review || row.in_console || row.entry.id == opened;
  };
  rows.erase(std::stable_partition(further, rows.end(), stays), rows.end());
  return rows;
}

void add_threat_log_commands(shell::Commands& commands) {
  using Limit = Arg<"limit", std::optional<uint32_t>>;
  commands.add("get_threat_log", [](Shared<db::Database> store, Shared<ServiceLink> link, Limit limit) {
    return get_threat_log(*store, *link, limit);
  });
  commands.add("get_findings", [](Shared<db::Database> store, Shared<ServiceLink> link, Limit limit) {
    return get_findings(*store, *link, limit);
  });
  commands.add("get_detection_history", [](Shared<db::Database> store, Shared<ServiceLink> link, Limit limit,
                                           Arg<"opened", std::optional<std::string>> opened) {
    return get_detection_history(*store, *link, limit, opened);
  });
}

}  // namespace findings
