/*
 * Finds the runs of a schedule by walking over the days of the wall clock, starting today,
 * backwards for the last run and forwards for the next. On a day that fits, the time of day is
 * turned into an instant, which is compared with now. run_is_due() rests on the last run alone.
 */
#include "scans/schedule/calendar.h"

#include "base/text.h"
#include "base/wall_clock.h"

namespace schedule {

namespace {

using namespace std::chrono;

/// More than two months, so that a monthly run is found even when the clocks left one out.
constexpr int kDaysToLookAt = 63;

bool has_run_on(const ScheduleConfig& schedule, local_days day) {
  if (schedule.frequency == "daily") return true;
  if (schedule.frequency == "weekly") {
    // c_encoding() counts from Sunday as 0, and the remainder makes a 7 Sunday, too.
    return weekday(day).c_encoding() == schedule.day_of_week.value_or(1) % 7u;
  }
  return schedule.frequency == "monthly" && year_month_day(day).day() == std::chrono::day(1);
}

/// Goes from day to day, and gives the first run that is wanted.
template <class Wanted>
std::optional<times::Time> find_run(const ScheduleConfig& schedule, times::Time now, days step,
                                    Wanted wanted) {
  const auto time = parse_time(schedule.time);
  if (!time) return std::nullopt;
  local_days day = floor<days>(wall_clock::at(now));
  for (int looked_at = 0; looked_at < kDaysToLookAt; ++looked_at, day += step) {
    if (!has_run_on(schedule, day)) continue;
    // A day without that time gives no instant, and the search goes on. For a daily run at 02:00,
    // asked at 03:00 for the next: today's is not after now, so tomorrow's is given.
    if (const auto run = wall_clock::instant(day + *time); run && wanted(*run)) return run;
  }
  return std::nullopt;
}

}  // namespace

std::optional<minutes> parse_time(std::string_view text) {
  const std::size_t colon = text.find(':');
  if (colon == std::string_view::npos) return std::nullopt;
  const auto hour = text::parse_count(text.substr(0, colon));
  const auto minute = text::parse_count(text.substr(colon + 1));
  if (!hour || !minute || *hour > 23 || *minute > 59) return std::nullopt;
  // "2:30" gives 120 + 30 = 150 minutes.
  return hours(*hour) + minutes(*minute);
}

std::optional<times::Time> last_occurrence(const ScheduleConfig& schedule, times::Time now) {
  // A run at exactly `now` counts as the last one; next_occurrence() leaves it out, so no run is
  // both.
  return find_run(schedule, now, days(-1), [&](times::Time run) { return run <= now; });
}

std::optional<times::Time> next_occurrence(const ScheduleConfig& schedule, times::Time now) {
  return find_run(schedule, now, days(1), [&](times::Time run) { return run > now; });
}

bool run_is_due(const ScheduleConfig& schedule, times::Time settled, times::Time now) {
  const auto run = last_occurrence(schedule, now);
  // A run at the very moment of settling counts as settled.
  return run && settled < *run;
}

}  // namespace schedule
