#include "base/clock.h"

#include <condition_variable>
#include <mutex>

namespace {

class SystemClock : public Clock {
 public:
  times::Time now() const override { return times::now(); }

  bool wait(std::stop_token stop, std::chrono::nanoseconds duration) const override {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any woken;
    woken.wait_for(lock, stop, duration, [] { return false; });
    return !stop.stop_requested();
  }
};

}  // namespace

const Clock& system_clock() {
  static const SystemClock clock;
  return clock;
}
