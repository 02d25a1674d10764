#pragma once

#include <string>
#include <vector>

#include "base/record.h"

namespace performance {

/// What Windows says of its own updates. No other system can be asked, so the answer never differs here.
struct WindowsUpdateInfo {
  std::string last_check = "Unknown";
  std::vector<Json> pending_updates;
  /// For the person.
  std::string status = "Could not check updates";

  static constexpr auto fields =
      record::fields(record::field("last_check", &WindowsUpdateInfo::last_check),
                     record::field("pending_updates", &WindowsUpdateInfo::pending_updates),
                     record::field("status", &WindowsUpdateInfo::status));
};

/// The same for updates of drivers.
struct DriverUpdates {
  std::string status = "error";
  std::vector<Json> updates;

  static constexpr auto fields = record::fields(record::field("status", &DriverUpdates::status),
                                                record::field("updates", &DriverUpdates::updates));
};

}  // namespace performance
