/*
 * Lets the reader of a drive step back while somebody tries to eject it. An attempt requests a
 * stop on the current `reading_`; go_on() then waits on a fresh source and returns the token for
 * the next stretch of reading.
 */
#include "protection/monitors/drive_reading.h"

#include "base/logging.h"
#include "platform/ejections.h"

namespace monitors {

using namespace std::chrono_literals;

DriveReading::DriveReading(const std::filesystem::path& drive, const std::function<bool()>& is_mounted,
                           const Clock& clock, const std::stop_token& stop)
    : is_mounted_(is_mounted), clock_(clock), stop_(stop) {
  const Result<> listens = threads_.start("ejections", [this, drive](const std::stop_token& end) {
    platform::listen_for_ejections(
        drive, [this] { let_go(); }, end);
  });
  if (!listens.ok())
    logging::warn("{} can't be ejected during its scan: {}", drive.native(), listens.error().display());
}

std::stop_token DriveReading::go_on() {
  constexpr auto kBetweenLooks = 200ms;
  std::stop_token let_go = reading_.lock_anyway()->get_token();
  while (let_go.stop_requested() && !stop_.stop_requested() && patience_ > 0s) {
    // A source stays requested for good, so only a fresh one can show another attempt, which
    // starts the 30 s anew.
    let_go = (*reading_.lock_anyway() = std::stop_source()).get_token();
    for (std::chrono::nanoseconds left = kLongestPause;
         left > 0s && !let_go.stop_requested() && is_mounted_(); left -= kBetweenLooks) {
      if (!clock_.wait(stop_, kBetweenLooks)) break;
      patience_ -= kBetweenLooks;
    }
  }
  // Once patience is used up, as after 20 full pauses of 30 s, attempts no longer interrupt the
  // reader. `stop_` is asked again because a stop just before the swap reached only the old
  // source.
  return stop_.stop_requested() || patience_ <= 0s ? stop_ : let_go;
}

}  // namespace monitors
