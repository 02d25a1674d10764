#include "protection/monitors/archive_scans.h"

#include "platform/answering.h"

namespace monitors {

namespace {

using ScanResult = std::optional<engine::FileScanResult>;

/// One that falls silent counts as kept closed, and is tried again later.
ScanResult scan_distant(const std::string& path, const scans::Services& services,
                        const std::stop_token& stop) {
  const auto scan = [=](const std::stop_token& given_up) { return scan_changed(path, services, given_up); };
  return platform::look_anywhere<ScanResult>(path, scan, stop)
      .value_or(engine::FileScanResult{.kept_closed = true});
}

}  // namespace

void ArchiveScans::run(const scans::Services& services, ChangedFiles& changed, PathQueue& queue,
                       const std::stop_token& stop) {
  while (!stop.stop_requested() && !queue.is_closed()) {
    const auto path = queue.next(stop, std::nullopt);
    if (!path) continue;
    auto result = platform::is_distant(*path) ? scan_distant(*path, services, stop)
                                              : scan_changed(*path, services, stop);
    scanned_.lock_anyway()->push_back({*path, std::move(result)});
    changed.files().wake();
  }
}

}  // namespace monitors
