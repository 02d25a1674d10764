#pragma once

#include <chrono>
#include <stop_token>

#include "base/times.h"

/// Loops take their clock and their waits from outside, so that tests can turn it by hand.
class Clock {
 public:
  virtual ~Clock() = default;
  virtual times::Time now() const = 0;
  /// Waits; true when the time has passed, false as soon as `stop` is requested.
  virtual bool wait(std::stop_token stop, std::chrono::nanoseconds duration) const = 0;
};

/// The computer's own clock.
const Clock& system_clock();
