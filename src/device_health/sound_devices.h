#pragma once

#include "device_health/verdict.h"

namespace device_health {

/// A sound device as the system gives it.
struct RawAudio {
  std::string device_id;
  std::string name;
  /// The system's number for what kind of device it is.
  std::optional<uint32_t> form_factor;
  /// It plays sound; otherwise it records.
  bool output = true;
  bool enabled = true;
  /// It is the one that the system uses.
  std::optional<bool> is_default;
};

struct AudioDevice {
  std::string name;
  /// "output" or "input"
  std::string direction;
  /// "speakers", "line", "headphones", "microphone", "headset", "handset", "digital", "display" or "other"
  std::string kind;
  /// "on" or "turned_off"
  std::string state;
  std::optional<bool> is_default;
  HealthStatus status = HealthStatus::NotAvailable;
  std::string note;
  /// The system's name for it. Stays here.
  std::string device_id;

  static constexpr auto fields = record::fields(
      record::field("name", &AudioDevice::name), record::field("direction", &AudioDevice::direction),
      record::field("kind", &AudioDevice::kind), record::field("state", &AudioDevice::state),
      record::field("default", &AudioDevice::is_default), record::field("status", &AudioDevice::status),
      record::field("note", &AudioDevice::note));
};

struct Audio {
  Verdict verdict;
  std::vector<AudioDevice> devices;

  static constexpr auto fields =
      record::fields(record::flattened(&Audio::verdict), record::field("devices", &Audio::devices));
};

/// What is said of the first 32 sound devices.
Audio audio_verdict(const std::vector<RawAudio>& devices);

}  // namespace device_health
