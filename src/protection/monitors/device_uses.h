#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/times.h"
#include "protection/monitors/stored_names.h"

/// Which apps use the camera and the microphone, and which may.
namespace monitors {

enum class Device { Webcam, Microphone };

/// The last use of a device by one app, as the system remembers it.
struct DeviceUse {
  /// A program's path with backslashes, or the name of a package such as "microsoft.windowscamera_8wekyb".
  std::string app;
  /// In steps of 100 ns since the year 1601. 0 for a use that never was, and for one that has no end yet.
  uint64_t last_start = 0;
  uint64_t last_stop = 0;
  Device device = Device::Webcam;
};

using ReadDeviceUses = std::function<std::vector<DeviceUse>(Device)>;
inline std::vector<DeviceUse> no_device_uses(Device) { return {}; }

/// When the use began; now for a time that is out of range.
times::Time start_of(const DeviceUse& use);

/// Tells new uses from those seen before.
class SessionTracker {
 public:
  /// Of the first list, only what is in use at that moment is new.
  std::vector<DeviceUse> observe(const std::vector<DeviceUse>& uses);

 private:
  std::map<std::pair<Device, std::string>, uint64_t> seen_;
  bool primed_ = false;
};

/// "Zoom.exe" for a program, "microsoft.windowscamera" for a package.
std::string display_name(std::string_view app);

/// The apps that the person allows, in lower case.
inline StoredNames allowed_apps(db::Database& store) { return {store, "webcam_whitelist"}; }

/// Common programs for meetings, and the packages that are always allowed. A program is not allowed for its
/// name alone, since any program can take it; the system names no signer that would vouch for it.
const std::vector<std::string>& expected_names();

bool is_allowed(const std::set<std::string>& allowed, std::string_view app);

}  // namespace monitors
