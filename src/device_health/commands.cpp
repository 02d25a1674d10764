/*
 * Answers the shell's commands on device health, the memory test and connected devices. Device
 * health comes from the protection service when the link is delegated, and from the check held in
 * this process when it isn't or the call fails. Either way the record passes through
 * `for_the_person` before it is returned. Connected devices are checked here, then completed with
 * what the link, the USB guard and the arrivals watcher know.
 */
#include "device_health/commands.h"

#include "base/logging.h"
#include "device_health/connected_devices.h"
#include "device_health/held_check.h"
#include "device_health/memory_test.h"
#include "device_health/needs_check.h"
#include "fleet/report_signal.h"
#include "protection/monitors/device_arrivals.h"
#include "protection/monitors/usb_guard.h"
#include "protection_service/link.h"
#include "shell/app.h"

namespace device_health {

namespace {

using protection_service::ServiceLink;

/// The protection service knows neither the person's own camera switch nor their Bluetooth, and this edition
/// reads neither.
DeviceHealth for_the_person(DeviceHealth health) {
  Camera& camera = health.camera;
  // Judges the cameras anew with the app switch unknown, which counts as allowed, so a verdict
  // that rested on that switch is replaced. Without a list the old verdict must stay: judging an
  // empty list would claim that the computer has no cameras.
  if (camera.listed) camera = camera_verdict(std::move(camera.cameras), camera.access_allowed, std::nullopt);
  health.network.bluetooth.reset();
  return health;
}

DeviceHealth get_device_health(HeldCheck& held, ServiceLink& link, fleet::ReportSignal& signal, bool fresh,
                               const std::stop_token& stop) {
  if (link.delegated()) {
    // A failed call is no failure of the command: it is logged, and the check below takes over.
    auto health = link.call<DeviceHealth>({"device_health", {{"fresh", fresh}}});
    if (health.ok()) return for_the_person(*std::move(health));
    logging::warn("The protection service did not check device health ({}); checking here",
                  health.error().for_person());
  }
  DeviceHealth health = for_the_person(held.health_now(fresh, stop));
  // Raised only for a fresh check made here; an answer from the service has returned above.
  if (fresh) signal.report_now.raise();
  return health;
}

/// What is plugged in, and what of it has just come.
struct Connected {
  ConnectedDevices now;
  std::vector<monitors::Arrival> arrivals;
  /// Whether somebody watches for arrivals.
  bool watching = false;

  static constexpr auto fields =
      record::fields(record::field("now", &Connected::now), record::field("arrivals", &Connected::arrivals),
                     record::field("watching", &Connected::watching));
};

// Whether the guard runs, asked of the service when the link is delegated and of the guard in this
// process otherwise. Nothing means that it couldn't be learned, which is not the same as false.
std::optional<bool> usb_guard_running(ServiceLink& link, Locked<monitors::UsbGuard>& guard) {
  if (link.delegated()) {
    const auto run = link.module(monitors::UsbGuard::kModule);
    return run ? std::optional(run->running) : std::nullopt;
  }
  const auto held = guard.lock();
  return held.ok() ? std::optional((*held)->is_running()) : std::nullopt;
}

Connected get_connected_devices(shell::App& app, ServiceLink& link, Locked<monitors::UsbGuard>& guard) {
  using namespace std::chrono_literals;
  // No readers are passed, so each kind of device comes back as not checked, without a thread or a
  // wait.
  Connected connected{.now = check_connected({}, 10s, app.tasks().stopping())};
  UsbDrives& drives = connected.now.usb_drives;
  drives = fill_needs_check(link, std::move(drives));
  drives.usb_guard = usb_guard_running(link, guard);
  // Where there is no watcher, `watching` stays false, which tells an empty list of arrivals from
  // one that nobody fills.
  if (const auto arrivals = app.find<monitors::Arrivals>()) {
    connected.arrivals = arrivals->recent();
    connected.watching = true;
  }
  return connected;
}

}  // namespace

// The handlers take what they need as parameters; those that may wait also pass on the app's stop
// token, so that closing the app ends the wait.
void add_device_health_commands(shell::Commands& commands) {
  commands.add("get_device_health", [](shell::App& app, Shared<HeldCheck> held, Shared<ServiceLink> link,
                                       Shared<fleet::ReportSignal> signal, Arg<"fresh", bool> fresh) {
    return get_device_health(*held, *link, *signal, fresh, app.tasks().stopping());
  });
  commands.add("memory_test", [](Shared<ServiceLink> link, Arg<"schedule", std::optional<bool>> schedule) {
    return memory_test(*link, schedule);
  });
  commands.add("get_connected_devices",
               [](shell::App& app, Shared<ServiceLink> link, Shared<Locked<monitors::UsbGuard>> guard) {
                 return get_connected_devices(app, *link, *guard);
               });
}

}  // namespace device_health
