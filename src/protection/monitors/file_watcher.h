#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "base/tasks.h"
#include "platform/file_events.h"
#include "protection/monitors/changed_files.h"
#include "protection/monitors/file_checker.h"
#include "protection/monitors/monitor.h"
#include "protection/monitors/scanned_until.h"

namespace monitors {

/// Real-time protection: scans every file that appears or changes in the folders where files arrive, and
/// quarantines what is harmful. Findings reach the rest of the program through the threat log and the
/// statistics. What still waits when the program ends is scanned after the next start. Its owner keeps it
/// behind a lock; nothing here waits for a scan or the cloud.
///
/// A folder may lie on another computer, which can keep whoever looks there waiting for ever. So there are two
/// of everything, and what lies on this computer never waits for what doesn't.
class FileWatcher : public Monitor {
 public:
  static constexpr std::string_view kModule = "realtime";

  /// Stopped.
  FileWatcher(Tasks& tasks, std::shared_ptr<platform::FileEvents> events)
      : tasks_(&tasks), events_(std::move(events)) {}

  /// The person's folders for downloads, the desktop and documents, and "/tmp". Some may not exist.
  static std::vector<std::filesystem::path> get_watch_paths();
  static std::vector<std::filesystem::path> needed_folders() { return get_watch_paths(); }

  std::string_view name() const override { return "real-time protection"; }
  Coverage coverage(db::Database& store) const override;

  /// Watches them.
  Result<> start(scans::Services services) override {
    return start_with_paths(get_watch_paths(), std::move(services));
  }
  Result<> start_with_paths(const std::vector<std::filesystem::path>& folders, scans::Services services);
  /// The file in hand is still dealt with.
  void stop() override;
  /// Every file that changed until now is still scanned, in the background.
  void finish() override;

  bool is_running() const override { return here_.is_running(); }
  std::vector<platform::UnwatchedFolder> unwatched() const override;

 private:
  /// What is watched and scanned apart from the rest.
  struct Side {
    bool is_running() const { return changed != nullptr && !changed->files().is_closed(); }
    Result<> start(const std::vector<std::filesystem::path>& folders, const scans::Services& services,
                   platform::FileEvents& events, Tasks& tasks);
    void stop();
    void finish();
    void let_go();

    platform::Reach reach;
    std::unique_ptr<platform::FileWatch> watch = {};
    std::shared_ptr<ChangedFiles> changed = {};
    /// What finish() left to be scanned.
    std::weak_ptr<ChangedFiles> finishing = {};
  };

  Tasks* tasks_;
  std::shared_ptr<platform::FileEvents> events_;
  Side here_{platform::Reach::Here};
  Side elsewhere_{platform::Reach::Elsewhere};
};

}  // namespace monitors
