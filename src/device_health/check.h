#pragma once

#include <chrono>
#include <functional>
#include <stop_token>

#include "device_health/battery.h"
#include "device_health/camera.h"
#include "device_health/disks.h"
#include "device_health/memory.h"
#include "device_health/network.h"

namespace device_health {

/// One look at all of the computer's parts.
struct DeviceHealth {
  uint32_t version = 2;
  std::string checked_at;
  Battery battery;
  Disks disks;
  Memory memory;
  Network network;
  /// Missing in what an earlier version wrote.
  Camera camera = not_read<Camera>("Not checked by this version");

  static constexpr auto fields = record::fields(
      record::field("version", &DeviceHealth::version),
      record::field("checked_at", &DeviceHealth::checked_at),
      record::field("battery", &DeviceHealth::battery), record::field("disks", &DeviceHealth::disks),
      record::field("memory", &DeviceHealth::memory), record::field("network", &DeviceHealth::network),
      record::or_default("camera", &DeviceHealth::camera));
};

/// What reads the parts. Each runs on a thread that may be given up, so it must own what it uses. In this
/// edition none of them looks at anything.
struct Readers {
  std::function<Battery()> battery = [] { return not_read<Battery>(kNotChecked); };
  std::function<Disks()> disks = [] { return not_read<Disks>(kNotChecked); };
  std::function<Memory()> memory = [] { return not_read<Memory>(kNotChecked); };
  std::function<Network()> network = [] { return not_read<Network>(kNotChecked); };
  std::function<Camera()> camera = [] { return not_read<Camera>(kNotChecked); };
};

/// Waits for the parts until the limit at most; of one that has not answered then, the record says so. Ends
/// at once when `stop` is requested, with a record that means nothing.
DeviceHealth check(const Readers& readers, std::chrono::seconds limit, const std::stop_token& stop);

/// The network alone; nothing when it doesn't answer within the limit.
std::optional<Network> network_within(const Readers& readers, std::chrono::seconds limit,
                                      const std::stop_token& stop);

}  // namespace device_health
