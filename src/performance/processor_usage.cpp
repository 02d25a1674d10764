/*
 * Turns two readings of the processors' running time counters into a percentage for the time
 * between them.
 */
#include "performance/processor_usage.h"

#include <algorithm>

namespace performance {

double percent_of(double part, double all) { return all > 0 ? part / all * 100 : 0; }

bool ProcessorUsage::is_ready(times::Time now) const {
  const auto ago = now - looked_at_;
  return ago >= kShortest && ago <= kLongest;
}

void ProcessorUsage::look(times::Time now, const platform::ProcessorTime& time) {
  const auto passed = time.passed - time_.passed;
  if (passed.count() <= 0) return;
  // Four processors count four seconds in one; if they worked for one of these, the result is 25.
  const auto worked = static_cast<double>((time.worked - time_.worked).count());
  percent_ = std::clamp(percent_of(worked, static_cast<double>(passed.count())), 0.0, 100.0);
  window_ = now - looked_at_;
  passed_ = passed;
  looked_at_ = now;
  time_ = time;
}

}  // namespace performance
