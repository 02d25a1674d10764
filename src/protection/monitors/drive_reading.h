#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <stop_token>

#include "base/clock.h"
#include "base/locked.h"
#include "base/tasks.h"

namespace monitors {

/// Whoever reads a drive lets go of it here when somebody wants to take it away, and goes on when it stays.
/// For one thread; what it is given lives longer.
class DriveReading {
 public:
  /// How long nobody has to try again until it is clear that the drive stays.
  static constexpr std::chrono::seconds kLongestPause{30};
  /// How long it pauses in all. Then it is read to its end, or whoever asks without end would keep what is on
  /// it from being found.
  static constexpr std::chrono::minutes kPatience{10};

  DriveReading(const std::filesystem::path& drive, const std::function<bool()>& is_mounted,
               const Clock& clock, const std::stop_token& stop);

  /// Waits while somebody may be taking the drive away; the caller has nothing open there. Gives what is
  /// requested when files have to be let go of: at the next attempt, or at the end, when it is requested
  /// already.
  std::stop_token go_on();

 private:
  void let_go() { reading_.lock_anyway()->request_stop(); }

  const std::function<bool()>& is_mounted_;
  const Clock& clock_;
  const std::stop_token stop_;
  std::chrono::nanoseconds patience_ = kPatience;
  /// Requested by an attempt. Whoever waits for what follows makes a new one.
  Locked<std::stop_source> reading_;
  const std::stop_callback<std::function<void()>> at_the_end_{stop_, [this] { let_go(); }};
  Tasks threads_;  // ends first
};

}  // namespace monitors
