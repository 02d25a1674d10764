#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/locked.h"
#include "protection/monitors/file_watcher.h"
#include "protection/monitors/ransomware_shield.h"
#include "protection/monitors/usb_guard.h"
#include "protection_service/link.h"
#include "shell/app.h"

namespace protection {

/// The monitors, and what they are started with. All of it is shared with the rest of the program.
///
/// Locks come in this order: AppState::switching, the protection state, one monitor, the link's status. While
/// a monitor starts or stops, only the first and its own are held.
struct Engines {
  std::shared_ptr<Locked<monitors::FileWatcher>> watcher;
  std::shared_ptr<Locked<monitors::RansomwareShield>> shield;
  std::shared_ptr<Locked<monitors::UsbGuard>> usb;
  std::shared_ptr<protection_service::ServiceLink> link;
  scans::Services services;

  /// Fails until the start has placed every one.
  static Result<Engines> from_app(const shell::App& app);

  /// Switches a module, also in the protection service while that carries the work, and remembers it for the
  /// next start. After a failure, whose text is for a person, the switch stands as before. May wait for the
  /// service, and until a monitor has let go of the file in hand.
  Result<> switch_module(const std::string& id, bool on) const;

  /// Has every module do as its switch says: at the start, and when the service takes over the work or hands
  /// it back. What fails is told by the module's status.
  void follow_switches() const;
  /// The same, if somebody else carries the work than when it was last done. Gives whether it was.
  bool follow_service() const;

 private:
  /// Both need AppState::switching.
  Result<> drive(std::string_view id, bool on) const;
  void drive_all() const;
};

/// The service runs these modules while it carries the protection work; the others always run here.
bool runs_in_service(std::string_view id);

/// This edition has nothing to run for these.
bool is_unavailable(std::string_view id);

}  // namespace protection
