#pragma once

#include "device_health/usb_drives.h"
#include "protection_service/link.h"

namespace device_health {

/// Has the protection service say whether the drives' file systems need a check, where that isn't known: only
/// it may look. The drives stay as they are while it doesn't carry the protection work, and when it fails.
UsbDrives fill_needs_check(protection_service::ServiceLink& link, UsbDrives drives);

}  // namespace device_health
