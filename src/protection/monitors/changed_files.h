#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/locked.h"
#include "platform/file_events.h"
#include "protection/monitors/path_queue.h"

namespace monitors {

/// What changed in the watched folders and waits for a scan. From any thread.
class ChangedFiles {
 public:
  void hear(const std::vector<platform::FileEvent>& events);
  /// Ends the waits of whoever takes files.
  void close();
  bool is_closed() { return files_.is_closed(); }
  /// Takes the watch over, and ends it as soon as it has told everything that happened until now.
  void finish(std::shared_ptr<platform::FileWatch> watch);
  bool is_finishing() { return finish_at_.lock_anyway()->has_value(); }
  /// Whether finish() was called, and all that had changed by then is scanned.
  bool is_finished();

  /// Where a file waits.
  PathQueue& queue_of(const std::string& path);
  PathQueue& files() { return files_; }
  /// These take seconds each, so they keep nobody else waiting.
  PathQueue& archives() { return archives_; }

  /// Everything that happened before has been heard.
  void heard_until(const platform::ToldUntil& until);
  /// Until when every change was scanned. Nothing while some wait or a scan is under way.
  std::optional<platform::ToldUntil> scanned_until();

  /// Folders' old and new names since the last call, for whoever keeps paths longer than a queue does.
  using Renames = std::vector<std::pair<std::string, std::string>>;
  Renames take_renames() { return std::exchange(*renames_.lock_anyway(), {}); }

 private:
  std::array<PathQueue*, 2> queues() { return {&files_, &archives_}; }
  void hear_of(const std::filesystem::path& file);
  void end_watch();

  PathQueue files_;
  PathQueue archives_;
  Locked<Renames> renames_;
  Locked<std::optional<platform::ToldUntil>> heard_until_;
  Locked<std::optional<times::Time>> finish_at_;
  Locked<std::shared_ptr<platform::FileWatch>> last_watch_;
};

}  // namespace monitors
