#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "db/database.h"
#include "platform/file_events.h"
#include "protection/monitors/monitor_thread.h"

namespace monitors {

/// Watches the folders in which people keep their work, and raises an alert when the files of one are being
/// encrypted. It stops nothing and keeps no copies. Its owner keeps it behind a lock.
class RansomwareShield {
 public:
  /// Stopped.
  RansomwareShield(Tasks& tasks, std::shared_ptr<platform::FileEvents> events,
                   std::vector<std::filesystem::path> protected_dirs = get_default_protected_dirs());

  /// The person's folders for documents, pictures, the desktop, videos and music. Some may not exist.
  static std::vector<std::filesystem::path> get_default_protected_dirs();

  /// Does nothing while it runs. After a failure, whose text is for a person, it is stopped. Each start
  /// forgets which folders have raised an alert.
  Result<> start(std::shared_ptr<db::Database> store);
  void stop();
  /// Whether it watches and checks at this moment.
  bool is_running() const { return watch_ != nullptr && thread_.is_running(); }
  /// An alert that is not in the threat log yet; empty when all are.
  std::string untold() const;
  /// Folders whose files nobody sees, though the shield runs.
  std::vector<platform::UnwatchedFolder> unwatched() const;

  /// Until the program ends. A folder that is listed already stays listed once.
  void add_protected_dir(const std::filesystem::path& folder);
  void remove_protected_dir(const std::filesystem::path& folder);
  const std::vector<std::filesystem::path>& protected_dirs() const { return protected_dirs_; }

 private:
  struct Suspicions;

  std::shared_ptr<platform::FileEvents> events_;
  std::vector<std::filesystem::path> protected_dirs_;
  std::shared_ptr<Suspicions> suspicions_;
  MonitorThread thread_;
  std::unique_ptr<platform::FileWatch> watch_;
};

}  // namespace monitors
