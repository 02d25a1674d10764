/*
 * Goes through an assembled report and changes its entries in place: it fills in what is running
 * and marks busy programs that seem unused. System programs and this program itself are passed
 * over.
 */
#include "usage/advice.h"

#include "base/text.h"
#include "usage/programs.h"

namespace usage {

namespace {

constexpr int64_t kBusyMs = 30 * 60 * 1000;
constexpr int64_t kBusyBytes = int64_t{500} * 1024 * 1024;
constexpr int64_t kLongSeconds = int64_t{30} * 24 * 60 * 60;

template <class Value>
const Value* find(const std::map<std::string, Value>& values, const std::string& key) {
  const auto found = values.find(key);
  return found == values.end() ? nullptr : &found->second;
}

bool is_busy(const AppUsage& app) {
  return app.cpu_bg_ms >= kBusyMs || sum(app.net_down, app.net_up) >= kBusyBytes;
}

}  // namespace

void advise(UsageReport& report, const Counted& counted, const Programs& programs, times::Time now) {
  const int64_t long_ago = times::unix_seconds(now) - kLongSeconds;
  // A shorter count can't show that a program went unopened for 30 days.
  const bool counted_long = counted.since && *counted.since <= long_ago;

  for (AppUsage& app : report.apps) {
    const db::AppInfo* info = find(counted.about, app.id);
    const bool has_path = info != nullptr && info->path;
    const bool is_ours = has_path && lies_in_folder(*info->path, programs.own_folder);
    if (app.kind != db::AppKind::Program || is_ours) continue;
    if (const Running* running = find(programs.running, app.id)) app.running = *running;

    const bool in_front_lately = info != nullptr && info->last_front && *info->last_front >= long_ago;
    if (!has_path || app.windows_part || in_front_lately || !is_busy(app)) continue;
    // A known launch decides alone: one 31 days ago marks the program, one 3 days ago leaves it
    // unmarked, however long was counted. Only without a known launch does the length of the count
    // decide.
    if (const int64_t* launch = find(programs.last_launches, text::ascii_lower(*info->path))) {
      if (*launch < long_ago) app.to_check = ToCheck{"windows", show_moment(*launch)};
    } else if (counted_long) {
      app.to_check = ToCheck{"counted", {}};
    }
  }
}

}  // namespace usage
