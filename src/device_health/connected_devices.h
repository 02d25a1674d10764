#pragma once

#include <chrono>
#include <functional>
#include <stop_token>

#include "device_health/displays.h"
#include "device_health/sound_devices.h"
#include "device_health/usb_drives.h"

namespace device_health {

/// What is plugged in.
struct ConnectedDevices {
  std::string checked_at;
  UsbDrives usb_drives;
  Audio audio;
  Displays displays;

  static constexpr auto fields = record::fields(record::field("checked_at", &ConnectedDevices::checked_at),
                                                record::field("usb_drives", &ConnectedDevices::usb_drives),
                                                record::field("audio", &ConnectedDevices::audio),
                                                record::field("displays", &ConnectedDevices::displays));
};

/// What lists the devices. Each runs on a thread that may be given up, so it must own what it uses. There is
/// none where nobody looks, as in this edition.
struct DeviceReaders {
  template <class Raw>
  using Reader = std::function<Result<std::vector<Raw>>()>;

  Reader<RawUsbDrive> usb_drives;
  Reader<RawAudio> audio;
  Reader<RawDisplay> displays;
};

/// Waits until the limit at most; of a kind that has not been listed then, the record says so. Ends at once
/// when `stop` is requested, with a record that means nothing.
ConnectedDevices check_connected(const DeviceReaders& readers, std::chrono::seconds limit,
                                 const std::stop_token& stop);

}  // namespace device_health
