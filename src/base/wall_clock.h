#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "base/times.h"

/// The wall clock of the computer's time zone, which may change while the program runs.
namespace wall_clock {

using Reading = std::chrono::local_seconds;

Reading at(times::Time time);
/// For times of any year.
Reading at(std::chrono::sys_seconds time);

/// When the clocks show this. Nothing where they were moved forward over it; the first of two times where
/// they were moved back.
std::optional<times::Time> instant(Reading shown);
/// When a day begins: at midnight, or later where the clocks are moved forward over it.
times::Time beginning_of(std::chrono::local_days day);

/// "2025-03-03T12:00:00+01:00": whole seconds with the offset of that moment.
std::string rfc3339(times::Time time);

/// As people read it, in English whatever the locale: "07-Jan-2025", and "07-Jan-2025, 3:07 pm".
std::string day(std::chrono::sys_seconds time);
std::string day_and_time(std::chrono::sys_seconds time);

}  // namespace wall_clock
