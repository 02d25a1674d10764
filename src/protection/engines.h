#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/locked.h"
#include "protection/monitors/file_watcher.h"
#include "protection/monitors/process_monitor.h"
#include "protection/monitors/ransomware_shield.h"
#include "protection/monitors/usb_guard.h"
#include "protection/monitors/webcam_guard.h"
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
  std::shared_ptr<Locked<monitors::WebcamGuard>> webcam;
  std::shared_ptr<Locked<monitors::ProcessMonitor>> process;
  std::shared_ptr<protection_service::ServiceLink> link;
  scans::Services services;

  /// Fails until the start has placed every one.
  static Result<Engines> from_app(const shell::App& app);

  /// Gives what `use` makes of the monitor behind a module, which it is handed in its lock; nothing when none
  /// is behind it.
  template <class Use>
  auto with_monitor(const state::Module& module, Use use) const {
    std::optional<decltype(use(*watcher))> made;
    const auto offer = [&]<class Monitor>(const std::shared_ptr<Locked<Monitor>>& monitor) {
      if (module.id == Monitor::kModule) made = use(*monitor);
    };
    offer(watcher);
    offer(shield);
    offer(usb);
    offer(webcam);
    offer(process);
    return made;
  }

  /// Switches a module, also in the protection service while that carries the work, and remembers it for the
  /// next start. After a failure, whose text is for a person, the switch stands as before. May wait for the
  /// service, and until a monitor has let go of the file in hand.
  Result<> switch_module(std::string_view id, bool on) const;

  /// Has every module do as its switch says: at the start, and when the service takes over the work or hands
  /// it back. What fails is told by the module's status.
  void follow_switches() const;
  /// The same, if somebody else carries the work than when it was last done. Gives whether it was.
  bool follow_service() const;
  /// Starts what is switched on and doesn't run: what it lacked may be there by now. To be called every few
  /// seconds.
  void start_missing() const;

 private:
  /// Both need AppState::switching.
  Result<> drive(const state::Module& module, bool on) const;
  void drive_all() const;
  void follow_switch(const state::ModuleState& module) const;
  bool is_missing(const state::ModuleState& module) const;
};

}  // namespace protection
