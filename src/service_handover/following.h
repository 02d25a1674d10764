#pragma once

#include <functional>
#include <stop_token>

#include "base/clock.h"
#include "base/tasks.h"
#include "protection/engines.h"

namespace service_handover {

/// Looks every ten seconds who carries the protection work, the service or this program, and has the monitors
/// follow. While the service does, `hand_over` is called each time; it must not wait for the service. Ends
/// soon after `stop` is requested.
void follow_service(const protection::Engines& engines, const std::function<void()>& hand_over,
                    const Clock& clock, const std::stop_token& stop);

/// The same on a thread of its own. Without one the link is switched off and the monitors run here: with a
/// status that nobody renews, they could rest for ever.
void start_following(const protection::Engines& engines, std::function<void()> hand_over, Tasks& tasks);

}  // namespace service_handover
