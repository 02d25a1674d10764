#include "protection/monitors/archive_scans.h"

#include "base/unstoppable.h"
#include "platform/answering.h"
#include "platform/mounts.h"

namespace monitors {

namespace {

using ScanResult = std::optional<engine::FileScanResult>;

/// Whoever has to answer for it may fall silent at any moment, and all other distant files would wait with
/// it. Then it counts as one that is kept closed, which is tried again later.
ScanResult scan_distant(const std::string& path, const scans::Services& services,
                        const std::stop_token& stop) {
  const engine::FileScanResult is_silent{.kept_closed = true};
  if (!platform::answers(path)) return is_silent;
  auto scan = unstoppable::Question<ScanResult>::ask("distant-file", [=](const std::stop_token& given_up) {
    return scan_changed(path, services, given_up);
  });
  while (scan.ok() && !stop.stop_requested() && platform::answers(path)) {
    if (auto result = scan->wait_until(Moment::clock::now() + std::chrono::seconds(1), stop)) return *result;
  }
  return is_silent;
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
