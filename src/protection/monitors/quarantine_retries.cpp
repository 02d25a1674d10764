#include "protection/monitors/quarantine_retries.h"

#include <algorithm>
#include <array>

namespace monitors {

namespace {

using namespace std::chrono_literals;
constexpr std::array<std::chrono::seconds, 6> kDelays = {2s, 5s, 15s, 30s, 60s, 120s};

}  // namespace

bool QuarantineRetries::failed(const std::string& path, Moment now) {
  const auto known = std::ranges::find(entries_, path, &Entry::path);
  const std::size_t tries = known == entries_.end() ? 0 : known->tries;
  settled(path);
  if (tries == kDelays.size()) return false;
  entries_.push_back({path, tries + 1, now + kDelays[tries]});
  return true;
}

void QuarantineRetries::settled(const std::string& path) {
  std::erase_if(entries_, [&](const Entry& entry) { return entry.path == path; });
}

std::vector<std::string> QuarantineRetries::take_due(Moment now) {
  std::vector<std::string> due;
  for (Entry& entry : entries_) {
    if (entry.due > now) continue;
    due.push_back(entry.path);
    entry.due = now + kDelays.back();  // should its turn never end
  }
  return due;
}

std::optional<Moment> QuarantineRetries::next_due() const {
  const auto next = std::ranges::min_element(entries_, {}, &Entry::due);
  return next == entries_.end() ? std::nullopt : std::optional(next->due);
}

}  // namespace monitors
