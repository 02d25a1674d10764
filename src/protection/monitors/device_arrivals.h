#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/locked.h"
#include "base/record.h"

namespace monitors {

/// A device that was just plugged in, with what the check of connected devices said of it.
struct Arrival {
  /// "usb_drive", "audio" or "display"
  std::string kind;
  std::string at;
  /// "ok", "warning", "failing" or "not_available"
  std::string status;
  std::string summary;
  std::optional<std::string> advice;
  std::optional<Json> usb_drives;
  std::optional<Json> audio;
  std::optional<Json> displays;

  static constexpr auto fields = record::fields(
      record::field("kind", &Arrival::kind), record::field("at", &Arrival::at),
      record::field("status", &Arrival::status), record::field("summary", &Arrival::summary),
      record::field("advice", &Arrival::advice), record::field("usb_drives", &Arrival::usb_drives),
      record::field("audio", &Arrival::audio), record::field("displays", &Arrival::displays));
};

/// The arrivals that the page of connected devices shows as "Just plugged in". An edition that notices them
/// places one of these among the managed values; this one doesn't, and the page has nothing to show.
class Arrivals {
 public:
  std::vector<Arrival> recent() { return *list_.lock_anyway(); }

 private:
  Locked<std::vector<Arrival>> list_;
};

}  // namespace monitors
