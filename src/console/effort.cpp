/*
 * Charges measured thread time a hundredfold to one shared moment, made_up_at_; rest() is the time
 * left until then.
 */
#include "console/effort.h"

#include <algorithm>

#include "platform/load.h"

namespace console {

namespace {

using namespace std::chrono_literals;

constexpr int kShare = 100;
constexpr std::chrono::nanoseconds kAtOnce = 1s;
/// Also when somebody has set the clock back meanwhile.
constexpr std::chrono::nanoseconds kLongestRest = 10min;

}  // namespace

Effort::Counted::Counted(Effort& effort, std::chrono::nanoseconds most)
    : effort_(effort), most_(most), before_(platform::time_worked_by_this_thread()) {}
Effort::Counted::~Counted() {
  effort_.add(std::min(platform::time_worked_by_this_thread() - before_, most_));
}

// After a long idle time the moment starts at 100 s ago: 1 s of work brings it to now, so no rest,
// and 3 s to 200 s ahead.
void Effort::add(std::chrono::nanoseconds worked) {
  const times::Time now = clock_.now();
  const auto made_up_at = made_up_at_.lock_anyway();
  *made_up_at = std::clamp(*made_up_at, now - kAtOnce * kShare, now + kLongestRest) + worked * kShare;
}

std::chrono::nanoseconds Effort::rest() {
  return std::clamp<std::chrono::nanoseconds>(*made_up_at_.lock_anyway() - clock_.now(), 0ns, kLongestRest);
}

}  // namespace console
