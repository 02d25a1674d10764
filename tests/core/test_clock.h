#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <stdexcept>

#include "base/clock.h"
#include "base/locked.h"

/// A clock for loops under test. A wait passes at once, and what the test planned happens on the way:
///
///   clock.in(2h, [&] { signed_in.raise(); });
///   clock.in(24h, [&] { stop.request_stop(); });
///   run_the_loop(clock, stop.get_token());
///
/// Time stands still behind the last plan: a wait then goes on until it is woken or stopped.
class TestClock : public Clock {
 public:
  explicit TestClock(times::Time start = times::now()) : state_({.time = start}) {}

  times::Time now() const override { return state_.lock_anyway()->time; }

  /// Sets the clock by hand, forward or back. Brings no plan nearer.
  void turn(std::chrono::nanoseconds by) { state_.lock_anyway()->time += by; }

  /// Plans what happens once the loop has waited this long from now on. The thread that waits carries it out.
  void in(std::chrono::nanoseconds later, std::function<void()> happens) {
    const auto state = state_.lock_anyway();
    state->plans.emplace(state->waited + later, std::move(happens));
  }

  Woken wait(std::stop_token stop, std::chrono::nanoseconds longest,
             std::initializer_list<WakeUp*> wake_ups = {}) const override {
    using namespace std::chrono_literals;
    const std::chrono::nanoseconds end = state_.lock_anyway()->waited + longest;
    for (;;) {
      const Woken woken = system_clock().wait(stop, 0s, wake_ups);
      if (!woken || woken.by != nullptr) return woken;
      const auto happens = pass_time(end);
      if (happens) happens();
      else if (state_.lock_anyway()->waited >= end) return {};
      else return stand_still(stop, wake_ups);
    }
  }

 private:
  struct State {
    times::Time time;
    /// All that was waited so far.
    std::chrono::nanoseconds waited{0};
    std::multimap<std::chrono::nanoseconds, std::function<void()>> plans;
  };

  static Woken stand_still(const std::stop_token& stop, std::initializer_list<WakeUp*> wake_ups) {
    const Woken woken = system_clock().wait(stop, std::chrono::minutes(1), wake_ups);
    if (woken && woken.by == nullptr) throw std::logic_error("a loop waits, and the test plans nothing more");
    return woken;
  }

  /// Goes on to the next plan, and gives what happens there; to `end` when that comes first.
  std::function<void()> pass_time(std::chrono::nanoseconds end) const {
    const auto state = state_.lock_anyway();
    const auto next = state->plans.begin();
    if (next == state->plans.end()) return nullptr;
    const auto passing = std::min(next->first, end) - state->waited;
    if (passing.count() > 0) {
      state->time += passing;
      state->waited += passing;
    }
    if (next->first > end) return nullptr;
    auto happens = std::move(next->second);
    state->plans.erase(next);
    return happens;
  }

  mutable Locked<State> state_;
};
