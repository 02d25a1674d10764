#pragma once

#include <atomic>
#include <chrono>
#include <initializer_list>
#include <stop_token>

#include "base/times.h"

/// Ends the wait of a loop, from any thread. Raised while the loop is busy, it ends the next wait at once;
/// several raises before a wait count as one. It belongs to one loop.
class WakeUp {
 public:
  void raise();
  /// Whether it was raised since it was last taken. A wait takes what ends it.
  bool take() { return raised_.exchange(false); }

 private:
  std::atomic<bool> raised_ = false;
};

/// What ended a wait. It reads as true while the loop is to go on, and as false when it is to end.
struct Woken {
  bool goes_on = true;
  /// The first that was raised, in the order in which the loop named them; nullptr when the time has passed.
  const WakeUp* by = nullptr;
  operator bool() const { return goes_on; }
};

/// Loops take their clock from outside, so that a test can let hours pass at once:
///
///   while (clock.wait(stop, 6h, {&signed_in, &settings_changed})) check();
class Clock {
 public:
  virtual ~Clock() = default;
  virtual times::Time now() const = 0;
  /// Waits until `longest` has passed, one of the wake-ups is raised or `stop` is requested. Takes all the
  /// wake-ups, so that two raised together cause one turn of the loop. Time in which the computer sleeps
  /// counts; what became due meanwhile comes within a minute after it.
  virtual Woken wait(std::stop_token stop, std::chrono::nanoseconds longest,
                     std::initializer_list<WakeUp*> wake_ups = {}) const = 0;
};

/// The computer's own clock.
const Clock& system_clock();
