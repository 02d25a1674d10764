/*
 * Builds the usage report of a period from rows already read from the store. assemble picks the
 * days, makes the bars by hour or by day, then turns the program rows that hold any figure into
 * entries and sorts them. add_bar fills a bar and adds the same figures to the report's totals in
 * one step, so a row must be given to it only once. The fields supported, running and to_check
 * keep their defaults here.
 */
#include "usage/report.h"

#include <algorithm>
#include <limits>
#include <tuple>

#include "base/wall_clock.h"
#include "usage/programs.h"

namespace usage {

namespace {

using namespace std::chrono;
using db::AppKind;

// Pairs the fields of Times with the columns they are filled from. add_bar goes by this list
// alone, so a time missing here would stay zero in both bars and totals.
constexpr std::array kTimes = {std::pair(&Times::in_use_ms, &db::PeriodRow::in_use_ms),
                               std::pair(&Times::idle_ms, &db::PeriodRow::idle_ms),
                               std::pair(&Times::screen_off_ms, &db::PeriodRow::screen_off_ms),
                               std::pair(&Times::locked_ms, &db::PeriodRow::locked_ms),
                               std::pair(&Times::away_ms, &db::PeriodRow::away_ms),
                               std::pair(&Times::asleep_ms, &db::PeriodRow::asleep_ms),
                               std::pair(&Times::not_running_ms, &db::PeriodRow::not_running_ms)};

/// Adds a bar for this row; an empty one where there is none.
void add_bar(UsageReport& report, times::Time start, const db::PeriodRow* row) {
  Bar& bar = report.bars.emplace_back(Bar{.start = wall_clock::rfc3339(start)});
  if (row == nullptr) return;
  int64_t all = 0;
  for (const auto& [time, figure] : kTimes) {
    bar.times.*time = row->*figure;
    report.totals.*time = sum(report.totals.*time, row->*figure);
    all = sum(all, row->*figure);
  }
  // A row of zeros leaves the bar uncounted, just like no row.
  bar.counted = all > 0;
}

/// The first row that has this value there.
template <class Value>
const db::PeriodRow* find(const std::vector<db::PeriodRow>& rows, const Value& value,
                          Value db::PeriodRow::*member) {
  // The pointer leads into rows, so it holds only while that vector is unchanged.
  const auto row = std::ranges::find(rows, value, member);
  return row == rows.end() ? nullptr : &*row;
}

/// A bar for each hour of the day that has begun. Days have 23 to 25 of them.
void add_hours(UsageReport& report, local_days day, times::Time now, const std::vector<db::PeriodRow>& rows) {
  const times::Time begin = wall_clock::beginning_of(day);
  const times::Time end = wall_clock::beginning_of(day + days(1));
  std::optional<int64_t> first_use, last_use;
  // Some clocks are moved by half an hour.
  for (times::Time start = begin; start < end && start <= now; start += minutes(30)) {
    // The day's beginning always gets a bar; after it, only whole hours on the clock do. Steps of
    // half an hour still find them once the clock has moved by 30 minutes, when whole hours fall
    // on the odd steps.
    if (start != begin && wall_clock::at(start).time_since_epoch() % hours(1) != seconds(0)) continue;
    const db::PeriodRow* row = find(rows, times::unix_seconds(start), &db::PeriodRow::hour);
    add_bar(report, start, row);
    if (row == nullptr) continue;
    if (row->first_use) first_use = std::min(first_use.value_or(*row->first_use), *row->first_use);
    if (row->last_use) last_use = std::max(last_use.value_or(*row->last_use), *row->last_use);
  }
  if (first_use) report.first_use = show_moment(*first_use);
  if (last_use) report.last_use = show_moment(*last_use);
}

bool is_empty(const db::AppRow& row) {
  return std::ranges::all_of(
      std::array{row.front_ms, row.in_use_ms, row.cpu_ms, row.cpu_bg_ms, row.mem_sum, row.mem_samples,
                 row.mem_peak, row.read_bytes, row.written_bytes, row.net_down, row.net_up},
      [](int64_t figure) { return figure == 0; });
}

AppUsage program(const db::AppRow& row, const std::map<std::string, db::AppInfo>& about,
                 std::string_view windows_folder) {
  AppUsage app{.id = row.app,
               .front_ms = row.front_ms,
               .in_use_ms = row.in_use_ms,
               .cpu_ms = row.cpu_ms,
               .cpu_bg_ms = row.cpu_bg_ms,
               .read_bytes = row.read_bytes,
               .written_bytes = row.written_bytes,
               .net_down = row.net_down,
               .net_up = row.net_up};
  // Without samples both memory figures stay unset, which also avoids dividing by zero. A sum of
  // 1000 over 3 samples gives 333.
  if (row.mem_samples > 0) {
    app.memory_avg = row.mem_sum / row.mem_samples;
    app.memory_peak = row.mem_peak;
  }
  const auto known = about.find(row.app);
  if (known == about.end()) {
    // A key can be sorted like a name: "c:\tools\app.exe" gives Program, and a "pkg:" key still
    // ends in its publisher and gives StoreApp. No devices are needed, as only the kind is used.
    app.kind = network_key(row.app, {}).kind;
  } else {
    const db::AppInfo& info = known->second;
    app.kind = info.kind;
    app.name = info.name;
    app.service = info.service;
    app.has_folder = info.path.has_value();
    app.windows_part = info.path && lies_in_folder(*info.path, windows_folder);
  }
  if (app.name.empty()) app.name = default_name(row.app);
  // A service counts as a part of Windows wherever its file lies.
  if (app.kind == AppKind::Service) app.windows_part = true;
  return app;
}

/// The most used first.
bool stands_before(const AppUsage& a, const AppUsage& b) {
  // Figures compare b with a, for the largest first, and names a with b, for rising order. The
  // name decides only between programs whose three figures are equal.
  return std::tie(b.in_use_ms, b.front_ms, b.cpu_ms, a.name) <
         std::tie(a.in_use_ms, a.front_ms, a.cpu_ms, b.name);
}

}  // namespace

UsageReport assemble(Period period, times::Time now, const Counted& counted,
                     std::string_view windows_folder) {
  const auto [first, last] = days_of(period, now);
  UsageReport report{.counting = counted.since.has_value(),
                     .range = period,
                     .by = is_one_day(period) ? "hour" : "day",
                     .internet_from = counted.internet_from};
  if (counted.since) report.since = show_moment(*counted.since);
  if (is_one_day(period)) {
    add_hours(report, first, now, counted.periods);
  } else {
    for (local_days day = first; day <= last; day += days(1))
      add_bar(report, wall_clock::beginning_of(day),
              find(counted.periods, day_key(day), &db::PeriodRow::day));
  }
  for (const db::AppRow& row : counted.apps) {
    if (!is_empty(row)) report.apps.push_back(program(row, counted.about, windows_folder));
  }
  std::ranges::stable_sort(report.apps, stands_before);
  return report;
}

std::string show_moment(int64_t unix_seconds) {
  // What a Time can hold, less the largest offset of a clock.
  constexpr int64_t kLast = std::numeric_limits<int64_t>::max() / 1'000'000'000 - 86'400;
  // kLast is 9,223,372,036 less 86,400, so 9,223,285,636. Checking first keeps the turn into a
  // Time from overflowing.
  if (unix_seconds < -kLast || unix_seconds > kLast) return "";
  return wall_clock::rfc3339(times::Time(seconds(unix_seconds)));
}

int64_t sum(int64_t a, int64_t b) {
  int64_t result = 0;
  if (!__builtin_add_overflow(a, b, &result)) return result;
  // Two numbers of unlike sign can't overflow, so the sign of a tells which end was passed.
  return a < 0 ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max();
}

}  // namespace usage
