/*
 * Turns the system's raw displays into the record of external ones, with a verdict on each and one
 * on all. `display_verdict` filters the raw list and has each display judged by itself; that
 * verdict becomes the display's status, note and advice. The overall verdict is then built from
 * these finished displays, so it depends on the names and notes set before.
 */
#include "device_health/displays.h"

#include <fmt/format.h>

namespace device_health {

namespace {

constexpr std::size_t kMostDisplays = 16;
constexpr std::size_t kLongestName = 120;

// The numbers listed are the ones left out. Any other counts as external, even one for which
// `connection_of` has no name, such as 14.
bool is_external(const RawDisplay& display) {
  const auto inner = {6u, 11u, 13u, 17u, 1u << 31};
  return std::ranges::find(inner, display.technology) == inner.end();
}

std::optional<std::string> connection_of(uint32_t technology) {
  switch (technology) {
    case 0: return "VGA";
    case 1:
    case 2:
    case 3: return "Analogue video";
    case 4: return "DVI";
    case 5: return "HDMI";
    case 10: return "DisplayPort";
    case 12: return "UDI";
    case 15: return "Wireless";
    case 16: return "USB";
    case 18: return "USB-C";
    default: return std::nullopt;
  }
}

// Widened before multiplying: 65536 × 65536 would wrap to 0 in 32 bits.
uint64_t pixels(const Resolution& size) { return uint64_t{size.width} * size.height; }

std::string written(const Resolution& size) { return fmt::format("{} × {}", size.width, size.height); }

/// How the display is; its summary is the display's note.
Verdict judge(const RawDisplay& display) {
  // Comes first, as a resolution says nothing about a display that shows no picture.
  if (!display.in_use) {
    return {HealthStatus::Warning, "Windows detects it but shows nothing on it",
            "Press the Windows key and P together, then choose Extend or Duplicate. Settings → System → "
            "Display shows it too."};
  }
  if (!display.current)
    return {.summary = "Windows shows the desktop on it, and did not say at what resolution"};
  // Compares pixel counts, not sides: 1920 × 1080 is 2,073,600 and below the 3,686,400 of 2560 ×
  // 1440, so it warns. A display turned to 1080 × 1920 has as many pixels as its 1920 × 1080 best
  // and doesn't.
  if (display.preferred && pixels(*display.current) < pixels(*display.preferred)) {
    return {HealthStatus::Warning,
            fmt::format("Shows {}; the display's own best is {}", written(*display.current),
                        written(*display.preferred)),
            "Settings → System → Display → Display resolution: choose the one marked Recommended. If it is "
            "not offered, the cable, adapter or port may not carry it: try another."};
  }
  const std::string rate = display.refresh_hz ? fmt::format(" at {} Hz", *display.refresh_hz) : "";
  return {HealthStatus::Ok, fmt::format("Shows {}{}", written(*display.current), rate), {}};
}

Display judged(const RawDisplay& raw) {
  Verdict verdict = judge(raw);
  Display display{.name = cut_name(raw.name, kLongestName),
                  .connection = connection_of(raw.technology),
                  .in_use = raw.in_use,
                  .refresh_hz = raw.refresh_hz,
                  .status = verdict.status,
                  .note = std::move(verdict.summary),
                  .advice = std::move(verdict.advice),
                  .device_id = raw.device_id};
  if (display.name.empty()) display.name = "Display";
  if (raw.current) {
    display.width = raw.current->width;
    display.height = raw.current->height;
  }
  if (raw.preferred) {
    display.preferred_width = raw.preferred->width;
    display.preferred_height = raw.preferred->height;
  }
  return display;
}

// Sums up the judged displays. A single one speaks through its own note, as in "Display: Shows
// 1920 × 1080 at 60 Hz". With several, the summary names those that share the worst status, and
// the advice comes from `worst_of`.
Verdict judge(const std::vector<Display>& displays) {
  if (displays.empty()) return {.summary = "No external display connected"};
  const Worst worst = worst_of(displays, [](const Display& display) { return display.name; });
  const bool is_one = worst.names.size() == 1;
  const auto summary = [&]() -> std::string {
    if (displays.size() == 1) return displays[0].name + ": " + displays[0].note;
    if (worst.status == HealthStatus::Ok)
      return fmt::format("Windows shows the desktop on all {} external displays", displays.size());
    if (worst.status == HealthStatus::NotAvailable) {
      return fmt::format("Windows did not say at what resolution {} {}", listed(worst.names),
                         is_one ? "shows" : "show");
    }
    return fmt::format("{} {} a look", listed(worst.names), is_one ? "needs" : "need");
  };
  return {worst.status, cut_summary(summary()), worst.advice};
}

}  // namespace

Displays display_verdict(const std::vector<RawDisplay>& displays) {
  Displays found;
  for (const RawDisplay& display : displays) {
    // Only external displays use up the 16 places, so built-in ones can't crowd them out.
    if (is_external(display) && found.displays.size() < kMostDisplays)
      found.displays.push_back(judged(display));
  }
  found.verdict = judge(found.displays);
  return found;
}

}  // namespace device_health
