#include "base/clock.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "platform/computer.h"

namespace {

/// Everybody who waits listens to this one bell, and looks whether it rang for him. It rings seldom, and so
/// nobody has to know who waits for what.
struct Bell {
  std::mutex mutex;
  std::condition_variable_any rung;
};

/// Never destroyed: a thread that was given up may still wait while the program exits.
Bell& bell() {
  static Bell& bell = *new Bell;
  return bell;
}

const WakeUp* take_all(std::initializer_list<WakeUp*> wake_ups) {
  const WakeUp* first = nullptr;
  for (WakeUp* wake_up : wake_ups) {
    if (wake_up->take() && first == nullptr) first = wake_up;
  }
  return first;
}

class SystemClock : public Clock {
 public:
  times::Time now() const override { return times::now(); }

  Woken wait(std::stop_token stop, std::chrono::nanoseconds longest,
             std::initializer_list<WakeUp*> wake_ups) const override {
    // The bell's own clock stands still while the computer sleeps.
    constexpr std::chrono::nanoseconds kBetweenLooks = std::chrono::minutes(1);
    const auto begun = platform::time_since_start();
    Woken woken;
    std::unique_lock lock(bell().mutex);
    for (bool has_ended = false; !has_ended;) {
      const auto left = longest - (platform::time_since_start() - begun);
      bell().rung.wait_for(lock, stop, std::min(left, kBetweenLooks), [&] {
        woken.by = take_all(wake_ups);
        return woken.by != nullptr;
      });
      has_ended = woken.by != nullptr || stop.stop_requested() || left <= kBetweenLooks;
    }
    woken.goes_on = !stop.stop_requested();
    return woken;
  }
};

}  // namespace

void WakeUp::raise() {
  {
    const std::lock_guard lock(bell().mutex);  // or it would be missed between a look and the wait after it
    raised_ = true;
  }
  bell().rung.notify_all();
}

const Clock& system_clock() {
  static const SystemClock clock;
  return clock;
}
