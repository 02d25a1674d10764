/*
 * Turns the list of cameras and the two privacy switches into one record with a verdict in plain
 * words. `camera_verdict` cuts the list to its limit, hands it to `judge` and then shortens the
 * summary. `judge` sorts the cameras by state and returns at the first finding that applies, the
 * most serious first, so the order of its checks decides what the person reads.
 */
#include "device_health/camera.h"

#include <fmt/format.h>

namespace device_health {

namespace {

constexpr std::size_t kMostCameras = 8;

Verdict judge(const std::vector<CameraReading>& cameras, bool access_allowed, bool apps_allowed) {
  using enum HealthStatus;
  if (cameras.empty()) {
    return {NotAvailable, "No cameras: Windows lists none on this computer",
            "If it should have one, check that it is plugged in and not switched off by a key or a slider on "
            "the computer. Device Manager shows whether Windows found it."};
  }
  std::vector<std::string> broken;
  std::vector<std::string> off;
  std::vector<std::string> working;
  std::vector<std::string> unknown;
  for (const CameraReading& camera : cameras) {
    // A state other than the three named here, a misspelt one included, counts as unknown.
    auto& group = camera.state == "problem"      ? broken
                  : camera.state == "turned_off" ? off
                  : camera.state == "working"    ? working
                                                 : unknown;
    group.push_back(camera.name);
  }
  // One broken camera outweighs the rest: with one broken and one turned off, the verdict is
  // Failing and names only the broken one.
  if (!broken.empty()) {
    return {Failing, "Windows reports a problem with " + listed(broken),
            "Restart the computer. If the problem stays, Device Manager (Cameras) shows it: update or "
            "reinstall its driver there, or ask the computer's maker."};
  }
  if (!off.empty()) {
    return {Warning,
            fmt::format("{} {} turned off in Device Manager", listed(off), off.size() == 1 ? "is" : "are"),
            "To use it, open Device Manager, find it under Cameras, and choose Enable device."};
  }
  // The list wasn't empty, and broken and turned-off cameras have returned above, so `unknown`
  // holds at least one name here.
  if (working.empty())
    return {NotAvailable, fmt::format("Windows did not say whether {} works", listed(unknown)), {}};
  const std::string reported = fmt::format("Windows reports {} working", listed(working));
  // The switches matter only once some camera works; the switch for the whole computer is told
  // before the one for apps.
  if (!access_allowed) {
    return {Warning, reported + ", but camera access is turned off for this computer",
            "Settings → Privacy & security → Camera → Camera access turns it back on."};
  }
  if (!apps_allowed) {
    return {Warning, reported + ", but your privacy settings do not let apps use it",
            "Settings → Privacy & security → Camera → Let apps access your camera turns it back on."};
  }
  if (!unknown.empty())
    return {NotAvailable, fmt::format("{}, and did not say whether {} works", reported, listed(unknown)), {}};
  if (working.size() == 1) return {Ok, reported, {}};
  if (working.size() == 2) return {Ok, "Windows reports both cameras working", {}};
  // Reached with three or more cameras, all of them working, as every other group is empty by now.
  return {Ok, fmt::format("Windows reports all {} cameras working", working.size()), {}};
}

}  // namespace

Camera camera_verdict(std::optional<std::vector<CameraReading>> cameras, std::optional<bool> access_allowed,
                      std::optional<bool> apps_allowed) {
  Camera camera{.verdict = {.summary = "This computer did not say which cameras it has"},
                .access_allowed = access_allowed,
                .apps_allowed = apps_allowed};
  // Without a list, `listed` stays false, which keeps this apart from a list that is empty.
  if (!cameras) return camera;
  camera.listed = true;
  camera.cameras = *std::move(cameras);
  if (camera.cameras.size() > kMostCameras) camera.cameras.resize(kMostCameras);
  // A switch that isn't known counts as allowed here, so it causes no warning, while the record
  // keeps it as unknown.
  camera.verdict = judge(camera.cameras, access_allowed.value_or(true), apps_allowed.value_or(true));
  camera.verdict.summary = cut_summary(camera.verdict.summary);
  return camera;
}

}  // namespace device_health
