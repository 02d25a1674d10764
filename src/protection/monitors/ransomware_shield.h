#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "db/database.h"
#include "protection/monitors/monitor.h"
#include "protection/monitors/ransomware_activity.h"
#include "protection/monitors/watch_sides.h"

namespace monitors {

/// Watches the folders in which people keep their work, and raises an alert when the files of one are being
/// encrypted. It stops nothing and keeps no copies. Its owner keeps it behind a lock.
class RansomwareShield : public Monitor {
 public:
  static constexpr std::string_view kModule = "ransomware";

  /// Stopped.
  RansomwareShield(Tasks& tasks, std::shared_ptr<platform::FileEvents> events,
                   std::vector<std::filesystem::path> protected_dirs = get_default_protected_dirs());

  /// The person's folders for documents, pictures, the desktop, videos and music. Some may not exist.
  static std::vector<std::filesystem::path> get_default_protected_dirs();

  std::string_view name() const override { return "ransomware shield"; }
  Coverage coverage(db::Database& store) const override;

  /// Each start forgets which folders have raised an alert.
  Result<> start(scans::Services services) override { return start(std::move(services.store)); }
  Result<> start(std::shared_ptr<db::Database> store);
  void stop() override;
  bool is_running() const override;
  std::vector<platform::UnwatchedFolder> unwatched() const override { return sides_.unwatched(); }

  /// Until the program ends. A folder that is listed already stays listed once, and one that isn't there is
  /// watched once it is. Fails while the shield runs and can't watch it; to know that may take two seconds.
  Result<> add_protected_dir(const std::filesystem::path& folder, const std::stop_token& stop);
  void remove_protected_dir(const std::filesystem::path& folder);
  const std::vector<std::filesystem::path>& protected_dirs() const { return protected_dirs_; }

 private:
  struct Suspicions;

  WatchSides<Suspicions>::Make side_maker() const;

  std::vector<std::filesystem::path> protected_dirs_;
  std::shared_ptr<db::Database> store_;
  const std::shared_ptr<VanishedDocuments> vanished_ = std::make_shared<VanishedDocuments>();
  WatchSides<Suspicions> sides_;
};

}  // namespace monitors
