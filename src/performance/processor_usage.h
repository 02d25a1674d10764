#pragma once

#include <chrono>

#include "base/times.h"
#include "platform/load.h"

namespace performance {

/// How busy the processors are, which only the time between two looks tells. Whoever measures keeps one for
/// as long as the program runs, behind a lock.
class ProcessorUsage {
 public:
  /// Looks at them this often to have a figure at once. After a longer pause, or right after a look, it takes
  /// a look, kWindow and another look.
  static constexpr std::chrono::milliseconds kShortest{200};
  static constexpr std::chrono::seconds kLongest{12};
  static constexpr std::chrono::milliseconds kWindow{500};

  /// Whether one more look gives a figure that is neither old nor chance.
  bool is_ready(times::Time now) const;
  /// The figures then tell of the time since the look before. Where no time has passed for the processors,
  /// which count in ticks, all stays as it is.
  void look(times::Time now, const platform::ProcessorTime& time);

  /// From 0 to 100.
  double percent() const { return percent_; }
  /// The time that it is measured over.
  std::chrono::duration<double> window() const { return window_; }
  /// The same as the processors count it: as many times longer as there are of them.
  std::chrono::nanoseconds passed() const { return passed_; }

 private:
  times::Time looked_at_;
  platform::ProcessorTime time_;
  double percent_ = 0;
  std::chrono::duration<double> window_{0};
  std::chrono::nanoseconds passed_{0};
};

/// The part of `all` in percent; 0 of nothing.
double percent_of(double part, double all);

}  // namespace performance
