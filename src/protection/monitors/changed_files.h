#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/locked.h"
#include "base/times.h"
#include "platform/file_events.h"
#include "protection/monitors/path_queue.h"

namespace monitors {

/// What changed in the watched folders and waits for a scan. From any thread.
class ChangedFiles {
 public:
  void hear(const std::vector<platform::FileEvent>& events);
  /// Ends the waits of whoever takes files.
  void close();

  /// Where a file waits.
  PathQueue& queue_of(const std::string& path);
  PathQueue& files() { return files_; }
  /// These take seconds each, so they keep nobody else waiting.
  PathQueue& archives() { return archives_; }

  /// Everything that happened before this moment has been heard.
  void heard_until(times::Time moment) { *heard_until_.lock_anyway() = moment; }
  /// The moment before which every change was scanned. Nothing while some wait, or a scan is under way that
  /// the caller does not know of.
  std::optional<times::Time> scanned_until();

  /// Folders' old and new names since the last call, for whoever keeps paths longer than a queue does.
  using Renames = std::vector<std::pair<std::string, std::string>>;
  Renames take_renames() { return std::exchange(*renames_.lock_anyway(), {}); }

 private:
  PathQueue files_;
  PathQueue archives_;
  Locked<Renames> renames_;
  Locked<std::optional<times::Time>> heard_until_;
};

}  // namespace monitors
