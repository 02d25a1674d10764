/*
 * Passes archive scan results from a scanning thread to the one that settles them. run() parks a
 * result in `scanned_`, wakes whoever waits for files, and starts no further scan until take() has
 * emptied the list.
 */
#include "protection/monitors/archive_scans.h"

#include <utility>

namespace monitors {

void ArchiveScans::run(const scans::Services& services, ChangedFiles& changed, ScannedUntil& scanned_until,
                       const std::stop_token& stop) {
  PathQueue& queue = changed.archives();
  while (!stop.stop_requested() && !queue.is_closed()) {
    const auto path = queue.next(stop, std::nullopt);
    if (!path) continue;
    auto result = scan_changed(*path, services, scanned_until, stop);
    std::unique_lock lock(mutex_);
    scanned_.push_back({*path, std::move(result)});
    changed.files().wake();
    taken_.wait(lock, stop, [&] { return scanned_.empty() || queue.is_closed(); });
  }
}

std::vector<ArchiveScans::Scanned> ArchiveScans::take() {
  const std::lock_guard lock(mutex_);
  // The mutex is still held, so run() can look at the list again only after it is emptied below.
  taken_.notify_all();
  return std::exchange(scanned_, {});
}

bool ArchiveScans::any() {
  const std::lock_guard lock(mutex_);
  return !scanned_.empty();
}

}  // namespace monitors
