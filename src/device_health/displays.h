#pragma once

#include "device_health/verdict.h"

namespace device_health {

struct Resolution {
  uint32_t width = 0;
  uint32_t height = 0;
};

/// A display as the system gives it.
struct RawDisplay {
  std::string name;
  std::string device_id;
  std::optional<uint32_t> refresh_hz;
  std::optional<Resolution> current;
  std::optional<Resolution> preferred;
  /// The system's number for how it is connected.
  uint32_t technology = 0;
  bool in_use = false;
};

struct Display {
  std::string name;
  /// "HDMI", "USB-C"…
  std::optional<std::string> connection;
  /// The system shows the desktop on it.
  bool in_use = false;
  std::optional<uint32_t> width;
  std::optional<uint32_t> height;
  std::optional<uint32_t> refresh_hz;
  /// The display's own best.
  std::optional<uint32_t> preferred_width;
  std::optional<uint32_t> preferred_height;
  HealthStatus status = HealthStatus::NotAvailable;
  std::string note;
  std::optional<std::string> advice;
  /// The system's name for it. Stays here.
  std::string device_id;

  static constexpr auto fields = record::fields(
      record::field("name", &Display::name), record::field("connection", &Display::connection),
      record::field("in_use", &Display::in_use), record::field("width", &Display::width),
      record::field("height", &Display::height), record::field("refresh_hz", &Display::refresh_hz),
      record::field("preferred_width", &Display::preferred_width),
      record::field("preferred_height", &Display::preferred_height),
      record::field("status", &Display::status), record::field("note", &Display::note),
      record::field("advice", &Display::advice));
};

struct Displays {
  Verdict verdict;
  std::vector<Display> displays;

  static constexpr auto fields =
      record::fields(record::flattened(&Displays::verdict), record::field("displays", &Displays::displays));
};

/// What is said of the first 16 displays that are neither built in nor made up by a program.
Displays display_verdict(const std::vector<RawDisplay>& displays);

}  // namespace device_health
