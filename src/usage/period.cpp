/*
 * Turns a period into its first and last day on the wall clock, and a day into its key in the
 * usage tables.
 */
#include "usage/period.h"

#include "base/wall_clock.h"

namespace usage {

using std::chrono::days;
using std::chrono::local_days;

Days days_of(Period period, times::Time now) {
  const local_days today = std::chrono::floor<days>(wall_clock::at(now));
  switch (period) {
    case Period::Today: return {today, today};
    case Period::Yesterday: return {today - days(1), today - days(1)};
    case Period::Week: return {today - days(6), today};
    case Period::Month: break;
  }
  // Both ends count, so 30 March gives 1 to 30 March.
  return {today - days(29), today};
}

std::string day_key(local_days day) {
  return times::rfc3339_seconds(std::chrono::sys_days(day.time_since_epoch())).substr(0, 10);
}

}  // namespace usage
