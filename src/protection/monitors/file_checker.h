#pragma once

#include <memory>
#include <stop_token>
#include <string>

#include "protection/monitors/alerts.h"
#include "protection/monitors/realtime_cloud.h"
#include "scans/services.h"

namespace monitors {

using WatcherServices = scans::Services;

/// Deals with one file at a time: scans it, quarantines or reports what is found, and counts. For one thread.
class FileChecker {
 public:
  FileChecker(const WatcherServices& services, RealtimeCloud& cloud, Alerts& alerts)
      : with_(services), cloud_(cloud), alerts_(alerts) {}

  /// Passes over whatever is no regular file by now. False when a harmful file could not be quarantined.
  bool check(const std::filesystem::path& path, const std::stop_token& stop);

 private:
  bool handle(const types::Detection& found, types::Verdict verdict);
  void count_file();

  const WatcherServices& with_;
  RealtimeCloud& cloud_;
  Alerts& alerts_;
  Moment stats_saved_at_ = Moment::clock::now();
};

}  // namespace monitors
