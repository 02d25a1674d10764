#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

#include "protection/monitors/changed_files.h"
#include "protection/monitors/file_checker.h"

namespace monitors {

/// Scans archives beside all other files. What the scans give waits here for the thread that settles it.
class ArchiveScans {
 public:
  struct Scanned {
    std::string path;
    std::optional<engine::FileScanResult> result;
  };

  /// The life of a thread, until the archives' queue is closed or `stop` is requested.
  void run(const scans::Services& services, ChangedFiles& changed, const std::stop_token& stop);
  /// The results since the last call. Whoever takes files is woken when there are some.
  std::vector<Scanned> take() { return std::exchange(*scanned_.lock_anyway(), {}); }
  bool any() { return !scanned_.lock_anyway()->empty(); }

 private:
  Locked<std::vector<Scanned>> scanned_;
};

}  // namespace monitors
