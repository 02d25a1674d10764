#pragma once

#include <optional>
#include <stop_token>
#include <string>

#include "protection/monitors/realtime_cloud.h"
#include "protection/monitors/scanned_until.h"
#include "scans/services.h"

namespace monitors {

/// Scans one file; nothing for whatever is no regular file by now, was just restored, or is passed over by
/// `scanned_until`. One that another computer doesn't let be read counts as readable later. From any thread.
std::optional<engine::FileScanResult> scan_changed(const std::filesystem::path& path,
                                                   const scans::Services& services,
                                                   ScannedUntil& scanned_until, const std::stop_token& stop);

/// Deals with what a scan gave: quarantines or reports what was found, and counts. For one thread.
class FileChecker {
 public:
  FileChecker(const scans::Services& services, RealtimeCloud& cloud, std::shared_ptr<ChangedFiles> changed)
      : with_(services), cloud_(cloud), changed_(std::move(changed)) {}

  /// False when a harmful file could not be quarantined, or another program keeps the file closed for now.
  bool settle(const std::filesystem::path& path, engine::FileScanResult result);
  /// At the end: otherwise people would see their numbers fall with the next start.
  void save_counts();

 private:
  bool handle(const types::Detection& found, types::Verdict verdict);
  void count_file();

  const scans::Services& with_;
  RealtimeCloud& cloud_;
  const std::shared_ptr<ChangedFiles> changed_;
  Moment stats_saved_at_ = Moment::clock::now();
};

}  // namespace monitors
