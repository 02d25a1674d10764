#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "protection/monitors/changed_files.h"
#include "protection/monitors/monitor.h"
#include "protection/monitors/watch_sides.h"

namespace monitors {

/// Real-time protection: scans every file that appears or changes in the folders where files arrive, and
/// quarantines what is harmful. Findings reach the rest of the program through the threat log and the
/// statistics. What still waits when the program ends is scanned after the next start. Its owner keeps it
/// behind a lock; nothing here waits for a scan or the cloud.
class FileWatcher : public Monitor {
 public:
  static constexpr std::string_view kModule = "realtime";

  /// Stopped.
  FileWatcher(Tasks& tasks, std::shared_ptr<platform::FileEvents> events)
      : sides_{&tasks, std::move(events)} {}

  /// The person's folders for downloads, the desktop and documents, and "/tmp". Some may not exist.
  static std::vector<std::filesystem::path> get_watch_paths();

  std::string_view name() const override { return "real-time protection"; }
  Coverage coverage(db::Database& store) const override;

  /// Watches them.
  Result<> start(scans::Services services) override {
    return start_with_paths(get_watch_paths(), std::move(services));
  }
  Result<> start_with_paths(const std::vector<std::filesystem::path>& folders, scans::Services services);
  /// The file in hand is still dealt with.
  void stop() override;
  /// Every file that changed on this computer until now is still scanned, in the background.
  void finish() override;

  bool is_running() const override { return sides_.is_running(); }
  std::vector<platform::UnwatchedFolder> unwatched() const override { return sides_.unwatched(); }

 private:
  using Sides = WatchSides<ChangedFiles>;
  static Sides::Make side_maker(const scans::Services& services);

  Sides sides_;
  /// What finish() left to be scanned.
  std::vector<std::weak_ptr<ChangedFiles>> finishing_;
};

}  // namespace monitors
