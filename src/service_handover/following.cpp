/*
 * Runs the loop that renews the link's status, lets the monitors follow it and then calls the
 * handover if the service carries the work. The refresh comes first, so that both later steps act
 * on the new status.
 */
#include "service_handover/following.h"

#include "base/logging.h"

namespace service_handover {

void follow_service(const protection::Engines& engines, const std::function<void()>& hand_over,
                    const Clock& clock, const std::stop_token& stop) {
  while (clock.wait(stop, std::chrono::seconds(10))) {
    engines.link->refresh();
    if (engines.follow_service()) {
      logging::info("Protection service: {}", engines.link->delegated()
                                                  ? "running protection"
                                                  : "not answering; protecting from the app");
    }
    if (engines.link->delegated()) hand_over();
  }
}

void start_following(const protection::Engines& engines, std::function<void()> hand_over, Tasks& tasks) {
  const Result<> started = tasks.start(
      "", [=](const std::stop_token& stop) { follow_service(engines, hand_over, system_clock(), stop); });
  if (started.ok()) return;
  logging::error("The protection service is not used, as nobody could follow it: {}",
                 started.error().message);
  // The link goes off before the monitors are told to follow, so that they find the service out of
  // use and start here.
  engines.link->switch_off();
  engines.follow_service();
}

}  // namespace service_handover
