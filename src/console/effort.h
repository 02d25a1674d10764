#pragma once

#include "base/clock.h"
#include "base/locked.h"

namespace console {

/// Keeps what the company's console has this computer do to about a hundredth of one processor. A second's
/// worth may come at once: what an ordinary company orders never waits. Scans don't count, since whoever
/// orders one wants that work.
class Effort {
 public:
  explicit Effort(const Clock& clock) : clock_(clock) {}

  /// Counts what the thread works until this goes out of scope, and at most so much.
  class Counted {
   public:
    explicit Counted(Effort& effort, std::chrono::nanoseconds most = std::chrono::nanoseconds::max());
    ~Counted();
    Counted(const Counted&) = delete;
    Counted& operator=(const Counted&) = delete;

   private:
    Effort& effort_;
    std::chrono::nanoseconds most_;
    std::chrono::nanoseconds before_;
  };

  void add(std::chrono::nanoseconds worked);
  /// How long to wait before the next piece of work. Mostly not at all.
  std::chrono::nanoseconds rest();

 private:
  const Clock& clock_;
  /// When all that was done so far would be a hundredth of the time.
  Locked<times::Time> made_up_at_;
};

}  // namespace console
