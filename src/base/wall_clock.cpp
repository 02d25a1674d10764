#include "base/wall_clock.h"

#include <algorithm>
#include <ctime>
#include <fmt/format.h>

namespace wall_clock {

namespace {

using namespace std::chrono;

/// How far the wall clock is ahead of UTC.
seconds offset_at(sys_seconds time) {
  const std::time_t moment = time.time_since_epoch().count();
  std::tm shown{};
  ::tzset();  // sees a new time zone; localtime_r alone may not
  ::localtime_r(&moment, &shown);
  return seconds(shown.tm_gmtoff);
}

}  // namespace

Reading at(times::Time time) { return at(floor<seconds>(time)); }

Reading at(sys_seconds time) { return Reading(time.time_since_epoch() + offset_at(time)); }

std::optional<times::Time> instant(Reading shown) {
  // The clocks move at most once within these two days, so the offset is the one before or the one after.
  const sys_seconds as_utc(shown.time_since_epoch());
  const seconds before = offset_at(as_utc - days(1));
  const seconds after = offset_at(as_utc + days(1));
  for (const seconds offset : {std::max(before, after), std::min(before, after)}) {
    if (offset_at(as_utc - offset) == offset) return as_utc - offset;
  }
  return std::nullopt;
}

times::Time beginning_of(local_days day) {
  // They are moved to a full quarter of an hour.
  for (Reading shown = day;; shown += minutes(15)) {
    if (const auto time = instant(shown)) return *time;
  }
}

std::string rfc3339(times::Time time) {
  const auto offset = duration_cast<minutes>(offset_at(floor<seconds>(time))).count();
  // The same digits as for a UTC time that many minutes later, with the offset in place of its "Z".
  std::string text = times::rfc3339_seconds(time + minutes(offset));
  text.pop_back();
  return text +
         fmt::format("{}{:02}:{:02}", offset < 0 ? '-' : '+', std::abs(offset) / 60, std::abs(offset) % 60);
}

std::string day(sys_seconds time) {
  const year_month_day date(floor<days>(at(time)));
  return fmt::format("{:02}-{}-{:04}", static_cast<unsigned>(date.day()), times::month_name(date.month()),
                     static_cast<int>(date.year()));
}

std::string day_and_time(sys_seconds time) {
  const Reading shown = at(time);
  const hh_mm_ss clock(shown - floor<days>(shown));
  return fmt::format("{}, {}:{:02} {}", day(time), make12(clock.hours()).count(), clock.minutes().count(),
                     is_am(clock.hours()) ? "am" : "pm");
}

}  // namespace wall_clock
