#pragma once

#include <filesystem>
#include <functional>
#include <set>

#include "protection/monitors/file_checker.h"
#include "protection/monitors/polling_monitor.h"
#include "protection/monitors/stored_names.h"

namespace monitors {

/// The drives that the person trusts: their labels, or where they are mounted.
inline StoredNames trusted_drives(db::Database& store) { return {store, "usb_trusted_drives"}; }

/// Looks through every drive that is plugged in while it runs, but for trusted ones. Its owner keeps it
/// behind a lock.
class UsbGuard : public PollingMonitor {
 public:
  static constexpr std::string_view kModule = "usb-guard";
  /// The folders of all drives that are there now.
  using ListDrives = std::function<Result<std::set<std::filesystem::path>>()>;

  /// Stopped.
  explicit UsbGuard(Tasks& tasks, ListDrives list_drives = get_mounted_drives,
                    const Clock& clock = system_clock())
      : PollingMonitor(tasks, clock), list_drives_(std::move(list_drives)) {}

  static Result<std::set<std::filesystem::path>> get_mounted_drives();

  std::string_view name() const override { return "USB guard"; }
  Coverage coverage(db::Database& store) const override;

  Result<> start(scans::Services services) override;
  void stop() override;

 private:
  ListDrives list_drives_;
};

}  // namespace monitors
