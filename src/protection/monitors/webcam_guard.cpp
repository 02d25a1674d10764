/*
 * Polls the record of camera and microphone uses and turns each use that the session tracker
 * reports into an event, plus a stored alert when the app is not allowed. start() runs the loop,
 * note() judges and files a use, and get_recent_events() hands out a copy of what was filed. The
 * loop and its readers share the list of events, so both go through its lock. The loop captures
 * copies of the pointers it needs, not the guard itself.
 */
#include "protection/monitors/webcam_guard.h"

#include <algorithm>

#include "base/logging.h"
#include "db/database.h"
#include "engine/scan_file.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t kMostEvents = 100;

void raise_alert(const DeviceUse& use, const std::string& when, db::Database& store) {
  const std::string device = use.device == Device::Webcam ? "Camera" : "Microphone";
  logging::warn("{} used by {}", device, use.app);
  types::ThreatInfo alert =
      engine::new_threat(use.app, device + ".Use", "medium", "Privacy", types::Verdict::Suspicious);
  alert.detected_at = when;
  store.insert_alert(alert);
}

}  // namespace

/// Remembers a new use, and tells of it when it is not allowed.
void WebcamGuard::note(const DeviceUse& use, db::Database& store, Events& events) {
  // A list that can't be read counts as empty: a use is then reported too often rather than
  // missed.
  const bool allowed = is_allowed(allowed_apps(store).all().value_or({}), use.app);
  const std::string when = times::rfc3339(start_of(use));
  // Comes before the events are locked, so that nobody who reads them waits for the database.
  if (!allowed) raise_alert(use, when, store);
  const auto held = events.lock_anyway();
  held->push_back({.process_name = display_name(use.app),
                   .device_type = use.device == Device::Webcam ? "webcam" : "microphone",
                   .timestamp = when,
                   .allowed = allowed});
  // Each call adds one event, so dropping one is enough: the 101st pushes out the oldest.
  if (held->size() > kMostEvents) held->pop_front();
}

Coverage WebcamGuard::coverage(db::Database& store) const {
  const std::size_t allowed = expected_names().size() + allowed_apps(store).all().value_or({}).size();
  return {
      .watches = {"Camera", "Microphone"},
      .how = fmt::format("Reads this computer's record of which apps used your camera or microphone, every 5 "
                         "seconds, and records apps that are not on the allowed list ({} allowed). An "
                         "allowed program must be signed by its publisher, or it is recorded too. It "
                         "alerts; it does not block.",
                         allowed)};
}

Result<> WebcamGuard::start(scans::Services services) {
  if (is_running()) return {};
  // An expected name in the list would allow whatever program takes that name.
  TRY(allowed_apps(*services.store).change([](std::set<std::string>& names) {
    for (const std::string& expected : expected_names()) names.erase(expected);
  }));
  return run([store = services.store, read_uses = read_uses_, events = events_,
              clock = clock_](const std::stop_token& stop) {
    logging::info("Webcam/Mic guard started");
    // Belongs to this run of the loop, so a later start begins with a new tracker.
    SessionTracker sessions;
    // Reads once right away and waits afterwards, so uses are looked for from the start and then
    // every five seconds.
    do {
      std::vector<DeviceUse> uses = read_uses(Device::Webcam);
      std::ranges::move(read_uses(Device::Microphone), std::back_inserter(uses));
      for (const DeviceUse& use : sessions.observe(uses)) note(use, *store, *events);
    } while (clock->wait(stop, 5s));
    logging::info("Webcam/Mic guard stopped");
  });
}

std::vector<DeviceAccessEvent> WebcamGuard::get_recent_events() const {
  const auto held = events_->lock_anyway();
  return {held->begin(), held->end()};
}

}  // namespace monitors
