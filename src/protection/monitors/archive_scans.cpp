#include "protection/monitors/archive_scans.h"

namespace monitors {

void ArchiveScans::run(const scans::Services& services, ChangedFiles& changed, const std::stop_token& stop) {
  PathQueue& queue = changed.archives();
  while (!stop.stop_requested() && !queue.is_closed()) {
    const auto path = queue.next(stop, std::nullopt);
    if (!path) continue;
    auto result = scan_changed(*path, services, stop);
    scanned_.lock_anyway()->push_back({*path, std::move(result)});
    changed.files().wake();
  }
}

}  // namespace monitors
