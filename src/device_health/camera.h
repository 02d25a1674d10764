#pragma once

#include "device_health/verdict.h"

namespace device_health {

struct CameraReading {
  std::string name;
  /// "working", "problem", "turned_off" or "unknown"
  std::string state;
  /// The system's code for what is wrong with the device.
  std::optional<uint32_t> problem_code;
  HealthStatus status = HealthStatus::NotAvailable;
  std::string note;

  static constexpr auto fields = record::fields(
      record::field("name", &CameraReading::name), record::field("state", &CameraReading::state),
      record::field("problem_code", &CameraReading::problem_code),
      record::field("status", &CameraReading::status), record::field("note", &CameraReading::note));
};

struct Camera {
  Verdict verdict;
  /// The system gave a list of cameras, and be it an empty one.
  bool listed = false;
  std::vector<CameraReading> cameras;
  /// The switch for the whole computer, and the person's own for apps.
  std::optional<bool> access_allowed;
  std::optional<bool> apps_allowed;

  static constexpr auto fields = record::fields(
      record::flattened(&Camera::verdict), record::field("listed", &Camera::listed),
      record::field("cameras", &Camera::cameras), record::field("access_allowed", &Camera::access_allowed),
      record::left_out("apps_allowed", &Camera::apps_allowed));
};

/// Nothing stands for a list that the system didn't give, and for a switch that isn't known.
Camera camera_verdict(std::optional<std::vector<CameraReading>> cameras, std::optional<bool> access_allowed,
                      std::optional<bool> apps_allowed);

}  // namespace device_health
