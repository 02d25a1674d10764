#pragma once

#include <functional>
#include <stop_token>

#include "base/clock.h"
#include "base/locked.h"
#include "performance/processor_usage.h"
#include "state/types.h"

namespace performance {

/// The load of the whole computer, for pages that look again and again.
class SystemHealth {
 public:
  explicit SystemHealth(std::function<platform::ProcessorTime()> processor_time = platform::processor_time,
                        const Clock& clock = system_clock())
      : processor_time_(std::move(processor_time)), clock_(clock) {}

  /// Takes half a second unless somebody asked from 0.2 to 12 seconds ago, and less when the program ends.
  types::SystemHealth measure(const std::stop_token& stop);

 private:
  const std::function<platform::ProcessorTime()> processor_time_;
  const Clock& clock_;
  Locked<ProcessorUsage> processors_;
};

}  // namespace performance
