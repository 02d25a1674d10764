/*
 * Keeps the keys of reviewed alerts in the membership's settings until the console acknowledges
 * them. review_for_console() adds one key; reviews_to_send() first looks for older reviews, then
 * picks the keys that the console can match to an alert. Picking leaves the stored list as it is,
 * so what was not acknowledged is offered again.
 */
#include "fleet/reviews.h"

#include <algorithm>

#include "base/keep_last.h"
#include "base/logging.h"
#include "db/findings.h"
#include "fleet/forget_sent.h"
#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

namespace {

using settings::kReviewsToSend;

/// When the earlier reviews were found. Outlives the membership.
constexpr const char* kSeeded = "fleet_reviews_seeded";

Result<> add(db::SettingsInHand& in_hand, const std::vector<std::string>& alerts) {
  constexpr std::size_t kMost = 2000;
  return in_hand.change_list<std::string>(kReviewsToSend, [&](std::vector<std::string>& waiting) {
    for (const std::string& alert : alerts) {
      // An alert that waits already keeps its place, and is not listed twice.
      if (std::ranges::find(waiting, alert) == waiting.end()) waiting.push_back(alert);
    }
    keep_last(waiting, kMost);
  });
}

/// Notes that it was done only when all of it could be read.
Result<> find_earlier_reviews(db::Database& store) {
  if (!TRY(store.get_setting(kSeeded)).value_or("").empty()) return {};
  std::vector<std::string> earlier;
  if (const auto reviewed = TRY(store.reviewed_ids()); !reviewed.empty()) {
    for (const auto& alert : TRY(store.threat_log_rows(db::ThreatFilter::Alerts, db::kMostAlerts))) {
      if (reviewed.contains(alert.id)) earlier.push_back(db::review_key(alert.id));
    }
  }
  // Without a membership neither the keys nor the mark is written, so the next call searches
  // again.
  TRY(change_membership(store, [&](db::SettingsInHand& in_hand) -> Result<> {
    TRY(add(in_hand, earlier));
    return in_hand.set(kSeeded, times::rfc3339(times::now()));
  }));
  return {};
}

}  // namespace

Result<> review_for_console(db::Database& store, std::string_view id) {
  TRY(change_membership(store,
                        [&](db::SettingsInHand& in_hand) { return add(in_hand, {db::review_key(id)}); }));
  return {};
}

std::vector<std::string> reviews_to_send(db::Database& store,
                                         const std::function<bool(const std::string& alert)>& console_has) {
  constexpr std::size_t kMost = 500;
  if (const Result<> found = find_earlier_reviews(store); !found.ok())
    logging::warn("Earlier reviews were not found for the fleet console: {}", found.error().display());
  // When this can't be read, `console_has` alone decides.
  const auto waiting_there = store.console_waiting().value_or({});
  std::vector<std::string> chosen;
  for (std::string& alert : store.get_list<std::string>(kReviewsToSend).value_or({})) {
    // Counts the chosen, not those looked at: an alert that the console lacks takes none of the
    // 500 places.
    if (chosen.size() == kMost) break;
    if (console_has(alert) || waiting_there.contains(alert)) chosen.push_back(std::move(alert));
  }
  return chosen;
}

Result<> forget_sent_reviews(db::SettingsInHand& in_hand, const std::vector<std::string>& sent) {
  return forget_sent(in_hand, kReviewsToSend, sent);
}

}  // namespace fleet
