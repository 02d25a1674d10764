#pragma once

#include <chrono>
#include <optional>
#include <string_view>

#include "base/times.h"
#include "scans/schedule/config.h"

/// On which days and at what time a schedule has a run. The wall clock decides, with all its jumps: a time
/// that it leaves out in spring has no run that day, and one that it shows twice in autumn has the first.
/// Whether the schedule is switched on does not matter here.
namespace schedule {

/// Hours and minutes since midnight, from texts such as "02:00" and "2:0"; nothing for any other text.
std::optional<std::chrono::minutes> parse_time(std::string_view text);

/// The latest run not after `now`.
std::optional<times::Time> last_occurrence(const ScheduleConfig& schedule, times::Time now);
/// The first run after `now`.
std::optional<times::Time> next_occurrence(const ScheduleConfig& schedule, times::Time now);

/// Whether a run is owed when all runs up to `settled` are settled. Any number of missed runs make one.
bool run_is_due(const ScheduleConfig& schedule, times::Time settled, times::Time now);

}  // namespace schedule
