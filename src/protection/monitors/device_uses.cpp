/*
 * Works on the system's records of camera and microphone use. SessionTracker picks out the uses
 * that are new, start_of() turns a raw start into a time, and display_name() and is_allowed() tell
 * whose use it is and whether it is permitted.
 */
#include "protection/monitors/device_uses.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace monitors {

namespace {

constexpr std::array<std::string_view, 14> kPrograms = {
    "zoom",  "teams",           "ms-teams", "msteams", "skype",  "discord", "slack",
    "webex", "ciscocollabhost", "obs64",    "obs32",   "chrome", "msedge",  "firefox"};

// In lower case, since is_allowed() lowers the app's name before it compares the two.
constexpr std::array<std::string_view, 5> kPackages = {
    "microsoft.windowscamera_8wekyb3d8bbwe", "microsoft.windowssoundrecorder_8wekyb3d8bbwe",
    "microsoftteams_8wekyb3d8bbwe", "msteams_8wekyb3d8bbwe", "5319275a.whatsappdesktop_cv1g1gvanyjgm"};

}  // namespace

times::Time start_of(const DeviceUse& use) {
  constexpr uint64_t kStepsASecond = 10'000'000;
  constexpr int64_t kSecondsTo1970 = 11'644'473'600;
  // For example, 116'444'736'005'000'000 steps are 11'644'473'600 s with 5'000'000 steps left
  // over: 0 s since 1970, plus 500'000'000 ns.
  const auto seconds = static_cast<int64_t>(use.last_start / kStepsASecond) - kSecondsTo1970;
  constexpr int64_t kMostSeconds =
      std::chrono::floor<std::chrono::seconds>(times::Time::duration::max()).count();
  // Equality is out of range too: on the last whole second, the fraction added below could still
  // overflow.
  if (std::abs(seconds) >= kMostSeconds) return times::now();
  return times::Time(std::chrono::seconds(seconds) +
                     std::chrono::nanoseconds(use.last_start % kStepsASecond * 100));
}

std::vector<DeviceUse> SessionTracker::observe(const std::vector<DeviceUse>& uses) {
  const bool was_primed = std::exchange(primed_, true);
  std::vector<DeviceUse> fresh;
  for (const DeviceUse& use : uses) {
    if (use.last_start == 0) continue;
    // An app not met before on this device starts at 0. No start that gets this far is 0, so it
    // counts as changed.
    uint64_t& seen = seen_[{use.device, use.app}];
    const bool has_changed = std::exchange(seen, use.last_start) != use.last_start;
    if (was_primed ? has_changed : use.last_stop == 0) fresh.push_back(use);
  }
  return fresh;
}

std::string display_name(std::string_view app) {
  // A name without a backslash is a package and is cut at its first '_'; if it has none, it stays
  // whole.
  const std::size_t slash = app.rfind('\\');
  return std::string(slash == std::string_view::npos ? app.substr(0, app.find('_')) : app.substr(slash + 1));
}

const std::vector<std::string>& expected_names() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all(kPrograms.begin(), kPrograms.end());
    std::ranges::transform(kPackages, std::back_inserter(all), display_name);
    return all;
  }();
  return names;
}

bool is_allowed(const std::set<std::string>& allowed, std::string_view app) {
  const std::string whole = text::lower(app);
  const std::string name = display_name(whole);
  const std::string stem = name.ends_with(".exe") ? name.substr(0, name.size() - 4) : name;
  // With "zoom" allowed, "C:\Apps\Zoom.exe" passes by its stem. The packages of the table have to
  // match as a whole.
  return allowed.contains(whole) || allowed.contains(name) || allowed.contains(stem) ||
         std::ranges::find(kPackages, whole) != kPackages.end();
}

}  // namespace monitors
