/*
 * Turns a reading into the smaller report for the console and hands it to the protection service.
 * watching_report copies the items with their texts cut, then keep_within_limit measures the
 * written report and drops items from the ends of the lists. That order matters, since the size is
 * taken from the cut texts and the note on dropped items needs the final count.
 */
#include "watching/console_reading.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/logging.h"
#include "base/text.h"

namespace watching {

namespace {

constexpr std::size_t kMostItems = 200;
constexpr std::size_t kMostNotRead = 20;

std::vector<WatcherReport> describe(const std::vector<Watcher>& watchers) {
  std::vector<WatcherReport> reports;
  for (const Watcher& watcher : watchers) {
    if (reports.size() == kMostItems) break;
    // This program's own line doesn't use up one of the 200 places, as the limit looks at what was
    // added.
    if (watcher.area == Area::ThisApp) continue;
    reports.push_back({.id = text::cut(watcher.id, 200),
                       .area = watcher.area,
                       .verdict = watcher.verdict,
                       .title = text::cut(watcher.title, 300),
                       .detail = text::cut(watcher.detail, 1000),
                       .can = text::cut(watcher.can, 1000),
                       .why = text::cut(watcher.why, 1000),
                       .known = watcher.known});
  }
  return reports;
}

std::vector<LeftoverReport> describe(const std::vector<Leftover>& leftovers) {
  std::vector<LeftoverReport> reports;
  for (const Leftover& leftover : leftovers) {
    if (reports.size() == kMostItems) break;
    reports.push_back({.id = text::cut(leftover.id, 200),
                       .kind = leftover.kind,
                       .title = text::cut(leftover.title, 300),
                       .detail = text::cut(leftover.detail, 1000),
                       .effect = text::cut(leftover.effect, 1000),
                       .scope = leftover.scope});
  }
  return reports;
}

/// Takes items from the list's end until the report has lost `excess` bytes; `excess` is what then remains.
template <class Item>
std::size_t drop_last(std::vector<Item>& items, std::size_t& excess) {
  std::size_t dropped = 0;
  for (; excess > 0 && !items.empty(); ++dropped) {
    // An item costs its own text and a comma. With 500 bytes to lose and last items of 250 and
    // 300, the 300 goes and leaves 199, then the 250 clears that, so 2 are dropped.
    const std::size_t with_comma = record::write(items.back()).size() + 1;
    excess -= std::min(excess, with_comma);
    items.pop_back();
  }
  return dropped;
}

void keep_within_limit(WatchingReport& report) {
  constexpr std::size_t kMostBytes = 200 * 1024;
  const std::size_t size = record::write(report).size();
  // Taking off the smaller of the two keeps the unsigned subtraction from wrapping round: 230,000
  // bytes give 25,200, and 100,000 give 0.
  std::size_t excess = size - std::min(size, kMostBytes);
  std::size_t dropped = drop_last(report.leftovers, excess);
  // Watchers go only when all leftovers are gone and there is still excess.
  dropped += drop_last(report.watchers, excess);
  if (dropped == 0) return;
  // Cut to 19 at most, so that the note still fits within the 20.
  report.not_read.resize(std::min(report.not_read.size(), kMostNotRead - 1));
  report.not_read.push_back(
      fmt::format("Too much to send at once: the last {} of the list were left out", dropped));
}

}  // namespace

WatchingReport watching_report(const WatchReport& reading, times::Time now) {
  WatchingReport report = {
      .checked_at = times::rfc3339_seconds(times::parse_rfc3339(reading.checked_at).value_or(now)),
      .supported = reading.supported,
      .watchers = describe(reading.watchers),
      .leftovers = describe(reading.leftovers)};
  for (const std::string& source : reading.not_read) {
    if (report.not_read.size() < kMostNotRead) report.not_read.push_back(text::cut(source, 300));
  }
  keep_within_limit(report);
  return report;
}

void hand_over(const WatchReport& reading, protection_service::ServiceLink& link) {
  if (!link.delegated()) return;
  const Json shared = record::to_json(watching_report(reading, times::now()));
  const Result<> taken = link.call({"fleet_watching", {{"reading", shared}}});
  // A failure ends here, as the caller gets no result.
  if (!taken.ok()) logging::warn("What's Watching not handed to the service: {}", taken.error().for_person());
}

}  // namespace watching
