/*
 * Gives each path that failed its next delay from a growing table, and gives up once the table is
 * used up.
 */
#include "protection/monitors/quarantine_retries.h"

#include <array>

namespace monitors {

namespace {

using namespace std::chrono_literals;
constexpr std::array<std::chrono::seconds, 6> kDelays = {2s, 5s, 15s, 30s, 60s, 120s};

}  // namespace

std::optional<Moment> QuarantineRetries::failed(const std::string& path, Moment now, bool is_others) {
  // Nobody came for it: its folder has another name.
  std::erase_if(tries_, [&](const auto& known) { return now > known.second.next + kDelays.back(); });
  const auto known = tries_.extract(path);
  const std::size_t count = known ? known.mapped().count : 0;
  // The seventh failure finds a count of 6 and no delay left; extract() has already dropped the
  // entry by then.
  if (count == kDelays.size() || (is_others && tries_.size() >= 1000)) return std::nullopt;
  const Moment next = now + kDelays[count];
  tries_[path] = {count + 1, next};
  return next;
}

}  // namespace monitors
