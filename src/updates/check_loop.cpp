/*
 * Keeps the program's update current in a loop that waits, looks and works out the next wait.
 * follow_feed runs until it is stopped or finds that a store manages the updates. Each pass goes
 * through look, which asks the feed and, where automatic updates are on, lets fetch download what
 * is offered. The count of failures lives in follow_feed, so it lasts from pass to pass.
 */
#include "updates/check_loop.h"

#include "base/logging.h"

namespace updates {

namespace {

using namespace std::chrono_literals;

constexpr std::chrono::seconds kRegularly = 6h;
constexpr std::chrono::seconds kSoon = 30min;

std::chrono::seconds wait_after(Phase phase) {
  switch (phase) {
    case Phase::Checking:
    case Phase::Available:
    case Phase::Downloading:
    case Phase::Error: return kSoon;
    case Phase::Idle:
    case Phase::UpToDate:
    case Phase::Ready:
    case Phase::ManagedByStore: return kRegularly;
  }
  return kRegularly;
}

/// Fetches what is offered. After three failures in a row there is no hurry any more.
std::chrono::seconds fetch(UpdateState& state, uint32_t& failures) {
  constexpr uint32_t kInAHurry = 3;
  const Result<UpdateStatus> fetched = state.download();
  if (!fetched.ok()) logging::warn("updates: {}", fetched.error().message);
  // A blocked update is settled as well: trying again soon would not help, so it clears the count
  // and waits the long time.
  if (fetched.ok() && (fetched->phase == Phase::Ready || fetched->blocked)) {
    failures = 0;
    return kRegularly;
  }
  ++failures;
  // A download that returned an error is treated as still available. The first and second failures
  // therefore wait 30 minutes, the third and later ones 6 hours, until a success sets the count
  // back to 0.
  const Phase phase = fetched.ok() ? fetched->phase : Phase::Available;
  const bool has_failed = phase == Phase::Available || phase == Phase::Error;
  return has_failed && failures >= kInAHurry ? kRegularly : wait_after(phase);
}

/// One pass; gives how long to wait for the next.
std::chrono::seconds look(UpdateState& state, uint32_t& failures) {
  Phase phase = state.snapshot().phase;
  // A version that is ready isn't checked for afresh. Only if the feed now offers another one does
  // it go on to fetching, and if the offer is gone the next look is in 6 hours.
  if (phase == Phase::Ready) {
    switch (state.still_offered(90s)) {
      case Asked::Offered: return kRegularly;
      case Asked::NoAnswer: return kSoon;
      case Asked::Another: phase = Phase::Available; break;
      case Asked::Gone: phase = Phase::UpToDate; break;
    }
  } else {
    phase = state.check().phase;
  }
  // The setting is read again because it may have changed during the request, and because a ready
  // version is looked at even with automatic updates off.
  if (phase == Phase::Available && state.snapshot().auto_check) return fetch(state, failures);
  return wait_after(phase);
}

}  // namespace

void follow_feed(UpdateState& state, WakeUp& feed_changed, std::chrono::seconds first_wait,
                 const std::stop_token& stop, const Clock& clock) {
  uint32_t failures = 0;
  std::chrono::seconds pause = first_wait;
  while (clock.wait(stop, pause, {&feed_changed})) {
    const UpdateStatus status = state.snapshot();
    if (status.phase == Phase::ManagedByStore) return;
    // With automatic updates off and nothing ready, the pass asks nothing and only waits again.
    pause = status.auto_check || status.phase == Phase::Ready ? look(state, failures) : kRegularly;
  }
}

}  // namespace updates
