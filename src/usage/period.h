#pragma once

#include <array>
#include <chrono>
#include <string>
#include <string_view>
#include <utility>

#include "base/times.h"

namespace usage {

/// The periods that the page offers.
enum class Period { Today, Yesterday, Week, Month };
constexpr std::array<std::pair<Period, std::string_view>, 4> names(Period) {
  return {{{Period::Today, "today"},
           {Period::Yesterday, "yesterday"},
           {Period::Week, "week"},
           {Period::Month, "month"}}};
}

/// A single day is shown by the hour.
constexpr bool is_one_day(Period period) { return period == Period::Today || period == Period::Yesterday; }

/// Days of the wall clock, both included.
struct Days {
  std::chrono::local_days first;
  std::chrono::local_days last;
};
Days days_of(Period period, times::Time now);

/// "2025-03-01", as the usage tables name a day.
std::string day_key(std::chrono::local_days day);

}  // namespace usage
