/*
 * Turns the system's raw list of sound devices into entries with a kind, state and note, and into
 * one verdict on them all. audio_verdict converts each device it keeps with audio_device, then
 * judge reads only those finished entries. So the verdict depends on the "turned_off" and
 * direction strings that audio_device writes, and these must change together.
 */
#include "device_health/sound_devices.h"

#include <fmt/format.h>

namespace device_health {

namespace {

constexpr std::size_t kMostDevices = 32;
constexpr std::size_t kLongestName = 120;

std::string kind_of(std::optional<uint32_t> form_factor) {
  // A missing number counts as 0, which has no case and so ends as "other", like 10 and above.
  switch (form_factor.value_or(0)) {
    case 1: return "speakers";
    case 2: return "line";
    case 3: return "headphones";
    case 4: return "microphone";
    case 5: return "headset";
    case 6: return "handset";
    case 7:
    case 8: return "digital";
    case 9: return "display";
    default: return "other";
  }
}

std::string note_on(const RawAudio& device) {
  if (!device.enabled) {
    return "Turned off in Windows' sound settings. To use it: Settings → System → Sound → All sound devices, "
           "choose it, then Allow";
  }
  // is_default has three states. The unknown one must leave here, because the lines below read its
  // value.
  if (!device.is_default) return "Windows reports it on";
  if (device.output) {
    return *device.is_default
               ? "Windows plays sound through it"
               : "On. Windows plays sound through another device: Settings → System → Sound chooses which";
  }
  return *device.is_default
             ? "Windows records from it"
             : "On. Windows records from another microphone: Settings → System → Sound chooses which";
}

AudioDevice audio_device(const RawAudio& raw) {
  std::string name = cut_name(raw.name, kLongestName);
  // A name of nothing but blanks is empty after cut_name, and the summaries need something to call
  // the device.
  if (name.empty()) name = raw.output ? "Sound output" : "Microphone";
  return {.name = std::move(name),
          .direction = raw.output ? "output" : "input",
          .kind = kind_of(raw.form_factor),
          .state = raw.enabled ? "on" : "turned_off",
          .is_default = raw.is_default,
          .status = raw.enabled ? HealthStatus::Ok : HealthStatus::NotAvailable,
          .note = note_on(raw),
          .device_id = raw.device_id};
}

/// What is said of the devices that are on.
std::string tell_used(const std::vector<AudioDevice>& devices, std::size_t on) {
  // Comparing with true passes over devices whose default state is unknown as well as those where
  // it is false. The first match in each direction is taken.
  const auto find_default = [&](std::string_view direction) {
    return std::ranges::find_if(devices, [&](const AudioDevice& device) {
      return device.direction == direction && device.is_default == true;
    });
  };
  const auto output = find_default("output");
  const auto input = find_default("input");
  // The case without either default comes first, so that each later line can use the iterator it
  // reads. With `on` at 2 this gives "Windows lists 2 sound devices on".
  if (output == devices.end() && input == devices.end())
    return fmt::format("Windows lists {} sound device{} on", on, on == 1 ? "" : "s");
  if (input == devices.end()) return "Sound plays through " + output->name;
  if (output == devices.end()) return "Windows records from " + input->name;
  return fmt::format("Sound plays through {}, and Windows records from {}", output->name, input->name);
}

Verdict judge(const std::vector<AudioDevice>& devices) {
  if (devices.empty()) {
    return {HealthStatus::NotAvailable,
            "No sound device is connected: Windows lists no speakers, headphones or microphone that is "
            "plugged in",
            "If one is plugged in, Settings → System → Sound shows whether Windows found it."};
  }
  std::vector<std::string> off;
  for (const AudioDevice& device : devices) {
    if (device.state == "turned_off") off.push_back(device.name);
  }
  // An empty list has already returned above; here it would count as all turned off, with no name
  // to list.
  if (off.size() == devices.size()) {
    return {HealthStatus::Warning,
            fmt::format("{} {} turned off in Windows' sound settings", listed(off),
                        off.size() == 1 ? "is" : "are"),
            "Settings → System → Sound → All sound devices: choose one, then Allow."};
  }
  std::string summary = tell_used(devices, devices.size() - off.size());
  // Added last, so that a summary over the limit of cut_summary loses the end of this list before
  // it loses what is in use.
  if (!off.empty()) summary += ". Turned off in Windows' sound settings: " + listed(off);
  return {HealthStatus::Ok, cut_summary(summary), {}};
}

}  // namespace

Audio audio_verdict(const std::vector<RawAudio>& devices) {
  Audio audio;
  for (const RawAudio& device : devices) {
    // The verdict speaks only of the devices kept here: of 40, the last 8 count neither as on nor
    // as turned off.
    if (audio.devices.size() < kMostDevices) audio.devices.push_back(audio_device(device));
  }
  audio.verdict = judge(audio.devices);
  return audio;
}

}  // namespace device_health
