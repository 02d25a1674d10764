#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

/// Wakes a loop that waits. Raised while nobody waits, it ends the next wait at once; several raises before a
/// wait count as one.
class WakeUp {
 public:
  void raise() {
    {
      const std::lock_guard lock(mutex_);
      raised_ = true;
    }
    changed_.notify_one();
  }

  /// Waits until somebody raises it, `longest` has passed or `stop` is requested. True when it was raised.
  bool wait(std::stop_token stop, std::chrono::nanoseconds longest) {
    std::unique_lock lock(mutex_);
    const bool was_raised = changed_.wait_for(lock, stop, longest, [&] { return raised_; });
    raised_ = false;
    return was_raised;
  }

 private:
  std::mutex mutex_;
  std::condition_variable_any changed_;
  bool raised_ = false;
};
