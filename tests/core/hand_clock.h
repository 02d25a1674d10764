#pragma once

#include "base/clock.h"

/// Stands still until a test turns it, and never lets anybody wait.
struct HandClock : Clock {
  times::Time time = times::now();
  times::Time now() const override { return time; }
  bool wait(std::stop_token, std::chrono::nanoseconds) const override { return true; }
};
