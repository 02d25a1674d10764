/*
 * Writes alerts to the store and keeps those that it couldn't write in memory. raise queues a
 * failed alert and notes a problem, raise_waiting tries the queue again from the oldest on, and
 * forget drops what waits for a path. The problem is cleared once nothing waits any more.
 */
#include "protection/monitors/alerts.h"

#include <algorithm>
#include <fmt/format.h>

namespace monitors {

Result<> Alerts::raise(types::ThreatInfo threat, std::optional<std::string> source, std::string_view action) {
  constexpr std::size_t kMostWaiting = 1000;
  Result<> written = store_->insert_threat(threat, source, action);
  if (written.ok()) return written;
  *problem_.lock_anyway() = fmt::format("{} was found at {}, which could not be noted: {}", threat.name,
                                        threat.path, written.error().message);
  // The 1001st waiting alert pushes out the oldest.
  if (waiting_.size() == kMostWaiting) waiting_.pop_front();
  // Comes last because it moves the threat, which the problem's text still reads.
  waiting_.push_back({std::move(threat), std::move(source), std::string(action)});
  return written;
}

void Alerts::raise_waiting() {
  while (!waiting_.empty()) {
    const Row& row = waiting_.front();
    // The row stays in front, so the order is kept and the problem remains noted.
    if (!store_->insert_threat(row.threat, row.source, row.action).ok()) return;
    waiting_.pop_front();
  }
  problem_.lock_anyway()->clear();
}

void Alerts::forget(std::string_view path) {
  if (std::erase_if(waiting_, [&](const Row& row) { return row.threat.path == path; }) == 0) return;
  if (waiting_.empty()) problem_.lock_anyway()->clear();
}

bool Alerts::is_waiting(std::string_view path, std::string_view name) const {
  return std::ranges::any_of(
      waiting_, [&](const Row& row) { return row.threat.path == path && row.threat.name == name; });
}

}  // namespace monitors
