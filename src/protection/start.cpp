/*
 * Carries out the steps that bring protection up, with the app as the place where they leave their
 * results for one another. The stored switches go into the shared state, the monitors and the
 * self-protection are placed in the app behind locks, and start_protection() then builds the
 * engines from the app and keeps a task running for them. That last step therefore has to follow
 * the others.
 */
#include "protection/start.h"

#include "base/clock.h"
#include "base/logging.h"
#include "base/version.h"
#include "db/database.h"
#include "platform/build_id.h"
#include "platform/folders.h"
#include "protection/engines.h"
#include "protection/integrity.h"
#include "protection/monitors/file_watcher.h"
#include "protection/monitors/process_monitor.h"
#include "protection/monitors/ransomware_shield.h"
#include "protection/monitors/usb_guard.h"
#include "protection/monitors/webcam_guard.h"
#include "state/app_state.h"

namespace protection {

Result<> recall_module_switches(shell::App& app) {
  const auto store = app.find<db::Database>();
  auto held = app.find<state::AppState>()->protection.lock();
  // A lock that can't be had leaves the modules' switches as they are and lets the start go on.
  if (!held.ok()) return {};
  state::ProtectionState& protection = **held;
  for (state::ModuleState& module : protection.modules) {
    // Only the exact text "false" switches a module off; any other stored text leaves it on.
    module.enabled = store->setting_or(fmt::format("module.{}.enabled", module.id), "") != "false";
  }
  return {};
}

Result<> place_monitors(shell::App& app) {
  const auto data = TRY(platform::data_folder(app.context().identifier));
  const auto logs = TRY(platform::log_folder(app.context().identifier));
  // One source of file events serves both the file watcher and the ransomware shield.
  const auto events = platform::FileEvents::make(app.tasks(), {data, logs});
  // Each monitor is placed under its own type with its own lock, so holding one doesn't hold up
  // another.
  const auto place = [&]<class Monitor>(Monitor monitor) {
    app.place(std::make_shared<Locked<Monitor>>(std::move(monitor)));
  };
  place(monitors::FileWatcher(app.tasks(), events));
  place(monitors::RansomwareShield(app.tasks(), events));
  place(monitors::UsbGuard(app.tasks()));
  place(monitors::WebcamGuard(app.tasks()));
  place(monitors::ProcessMonitor(app.tasks()));
  return {};
}

Result<> fingerprint_own_files(shell::App& app) {
  constexpr std::string_view kVersionOfIt = "integrity_baseline_version";
  constexpr std::string_view kBuildOfIt = "integrity_baseline_build";
  const std::string build = platform::build_id();
  const auto store = app.find<db::Database>();
  integrity::SelfProtection own(TRY(platform::data_folder(app.context().identifier)));
  own.monitor_own_install();
  // Both have to match: another build of the same version also gets a new baseline.
  const bool is_of_this_build =
      store->setting_or(kVersionOfIt, "") == kVersion && store->setting_or(kBuildOfIt, "") == build;
  if (!own.has_baseline() || !is_of_this_build) {
    const Result<> built = own.build_baseline();
    if (built.ok()) {
      // Unwritten, it is built again next time.
      store->set_setting(kVersionOfIt, kVersion).ignore();
      store->set_setting(kBuildOfIt, build).ignore();
    } else {
      // A failed build is only logged, and the object is still placed below, so that later steps
      // find it.
      logging::warn("Integrity baseline not built: {}", built.error().message);
    }
  }
  app.place(std::make_shared<Locked<integrity::SelfProtection>>(std::move(own)));
  return {};
}

Result<> start_protection(shell::App& app) {
  const Engines engines = TRY(Engines::from_app(app));
  engines.follow_switches();
  // The task keeps its own copy of the engines, since the local one ends with this function. The
  // wait comes first: missing monitors are first started ten seconds after the switches were
  // followed, then every ten seconds until the stop.
  return app.tasks().start("", [engines](const std::stop_token& stop) {
    while (system_clock().wait(stop, std::chrono::seconds(10))) engines.start_missing();
  });
}

}  // namespace protection
