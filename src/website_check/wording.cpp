#include "website_check/wording.h"

#include <fmt/format.h>

#include "base/shown_name.h"
#include "base/wall_clock.h"

namespace website_check {

std::string quoted(std::string_view name) { return fmt::format("“{}”", text::shown_name(name)); }

std::string few(const std::vector<std::string>& names) {
  switch (names.size()) {
    case 0: return "another address";
    case 1: return text::shown_name(names[0]);
    case 2: return fmt::format("{} and {}", text::shown_name(names[0]), text::shown_name(names[1]));
    default: return fmt::format("{} and {} more", text::shown_name(names[0]), names.size() - 1);
  }
}

std::string made_by(std::string_view maker, std::optional<std::chrono::sys_seconds> until) {
  return fmt::format("made by {}{}", maker.empty() ? "somebody who gives no name" : maker,
                     until ? ", until " + wall_clock::day(*until) : "");
}

std::string how_wrong(std::chrono::seconds clock_offset) {
  using namespace std::chrono_literals;
  constexpr std::chrono::seconds kDay = 24h, kYear = 365 * kDay;
  const std::chrono::seconds size = std::chrono::abs(clock_offset);
  const auto say = [&](int64_t count, std::string_view unit) {
    return fmt::format("{} {}{} {}", count, unit, count == 1 ? "" : "s",
                       clock_offset > 0s ? "ahead" : "behind");
  };
  if (size < 1h) return say(size / 1min, "minute");
  if (size < 2 * kDay) return say((size + 30min) / 1h, "hour");
  if (size < 2 * kYear) return say((size + 12h) / kDay, "day");
  return say((size + kYear / 2) / kYear, "year");
}

}  // namespace website_check
