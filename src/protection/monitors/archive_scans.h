#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "protection/monitors/changed_files.h"
#include "protection/monitors/file_checker.h"

namespace monitors {

/// Scans archives beside all other files. What a scan gives waits here for the thread that settles it, and
/// the next scan waits for that: however many there are, the person's next file comes right after one.
class ArchiveScans {
 public:
  struct Scanned {
    std::string path;
    std::optional<engine::FileScanResult> result;
  };

  /// The life of a thread, until the archives' queue is closed or `stop` is requested.
  void run(const scans::Services& services, ChangedFiles& changed, ScannedUntil& scanned_until,
           const std::stop_token& stop);
  /// The results since the last call. Whoever takes files is woken when there are some.
  std::vector<Scanned> take();
  bool any();

 private:
  std::mutex mutex_;
  std::condition_variable_any taken_;
  std::vector<Scanned> scanned_;
};

}  // namespace monitors
