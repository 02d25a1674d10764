#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "base/locked.h"
#include "protection/monitors/device_uses.h"
#include "protection/monitors/polling_monitor.h"
#include "protection/monitors/stored_names.h"

namespace monitors {

/// One use of the camera or the microphone, as pages show it.
struct DeviceAccessEvent {
  std::string process_name;
  uint32_t process_id = 0;  ///< always 0: the system's record of uses doesn't tell it
  /// "webcam" or "microphone"
  std::string device_type;
  std::string timestamp;
  bool allowed = false;

  static constexpr auto fields =
      record::fields(record::field("process_name", &DeviceAccessEvent::process_name),
                     record::field("process_id", &DeviceAccessEvent::process_id),
                     record::field("device_type", &DeviceAccessEvent::device_type),
                     record::field("timestamp", &DeviceAccessEvent::timestamp),
                     record::field("allowed", &DeviceAccessEvent::allowed));
};

/// Raises an alert when an app that the person did not allow uses the camera or the microphone. It blocks
/// none. Its owner keeps it behind a lock.
class WebcamGuard : public PollingMonitor {
 public:
  static constexpr std::string_view kModule = "webcam";

  /// Stopped. This system keeps no record of uses, so there is nothing to read unless somebody hands it in.
  explicit WebcamGuard(Tasks& tasks, ReadDeviceUses read_uses = no_device_uses,
                       const Clock& clock = system_clock())
      : PollingMonitor(tasks, clock), read_uses_(std::move(read_uses)) {}

  std::string_view name() const override { return "webcam guard"; }
  Coverage coverage(db::Database& store) const override;

  Result<> start(scans::Services services) override;

  /// The newest 100 since the program began, oldest first.
  std::vector<DeviceAccessEvent> get_recent_events() const;

 private:
  using Events = Locked<std::deque<DeviceAccessEvent>>;

  static void note(const DeviceUse& use, db::Database& store, Events& events);

  ReadDeviceUses read_uses_;
  std::shared_ptr<Events> events_ = std::make_shared<Events>();
};

}  // namespace monitors
