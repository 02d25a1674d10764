#include "protection/monitors/quarantine_retries.h"

#include <algorithm>
#include <array>

namespace monitors {

namespace {

using namespace std::chrono_literals;
constexpr std::array<std::chrono::seconds, 6> kDelays = {2s, 5s, 15s, 30s, 60s, 120s};

}  // namespace

std::optional<Moment> QuarantineRetries::failed(const std::string& path, Moment now, bool is_others) {
  // Nobody came for it: its folder has another name.
  std::erase_if(entries_, [&](const Entry& entry) { return now > entry.due + kDelays.back(); });
  const auto known = std::ranges::find(entries_, path, &Entry::path);
  const std::size_t tries = known == entries_.end() ? 0 : known->tries;
  settled(path);
  if (tries == kDelays.size() || (is_others && entries_.size() >= 1000)) return std::nullopt;
  entries_.push_back({path, tries + 1, now + kDelays[tries]});
  return entries_.back().due;
}

void QuarantineRetries::settled(const std::string& path) {
  std::erase_if(entries_, [&](const Entry& entry) { return entry.path == path; });
}

}  // namespace monitors
