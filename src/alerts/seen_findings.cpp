#include "alerts/seen_findings.h"

#include <algorithm>
#include <ranges>

#include "base/keep_last.h"

namespace alerts {

using namespace std::chrono_literals;
using db::ThreatLogEntry;

namespace {

/// An old finding is among the newest again once its file goes into quarantine, and people may quarantine all
/// that wait at once.
constexpr std::size_t kRemembered = 10'000;

}  // namespace

Result<> SeenFindings::recall(times::Time now) {
  if (mark_) return {};
  const auto mark = TRY(stored_mark_.recall());
  const auto ids = record::read<std::vector<std::string>>(TRY(stored_ids_.recall()).value_or(""));
  has_ids_ = ids.ok();
  if (has_ids_) ids_ = *ids;
  known_ = {ids_.begin(), ids_.end()};
  mark_ = times::parse_rfc3339(mark.value_or("")).value_or(now - 300s);
  return {};
}

bool SeenFindings::has_seen(const ThreatLogEntry& finding) const { return known_.contains(finding.id); }

Result<std::vector<ThreatLogEntry>> SeenFindings::news_among(const std::vector<ThreatLogEntry>& newest,
                                                             times::Time now) {
  TRY(recall(now));
  mark_ = std::min(*mark_, now);  // the clock may have run ahead
  std::vector<ThreatLogEntry> news;
  for (const ThreatLogEntry& finding : newest) {
    const auto made = times::parse_rfc3339(finding.detected_at);
    if (!made || has_seen(finding)) continue;
    if (has_ids_ ? *made >= *mark_ - 24h : *made > *mark_) news.push_back(finding);
  }
  return news;
}

void SeenFindings::note(const std::vector<ThreatLogEntry>& newest, times::Time now) {
  const bool nothing_new =
      has_ids_ && std::ranges::all_of(newest, [&](const auto& finding) { return has_seen(finding); });
  if (!nothing_new) {
    std::unordered_set<std::string> looked_at;
    for (const ThreatLogEntry& finding : newest) {
      looked_at.insert(finding.id);
      mark_ = std::max(*mark_, times::parse_rfc3339(finding.detected_at).value_or(*mark_));
    }
    mark_ = std::min(*mark_, now);
    // What the next look brings again must not be forgotten before the rest.
    std::erase_if(ids_, [&](const std::string& id) { return looked_at.contains(id); });
    for (const ThreatLogEntry& finding : std::views::reverse(newest)) ids_.push_back(finding.id);
    keep_last(ids_, kRemembered);
    known_ = {ids_.begin(), ids_.end()};
    has_ids_ = true;
  }
  stored_ids_.remember(record::write(ids_));
  stored_mark_.remember(times::rfc3339(*mark_));
}

}  // namespace alerts
