#pragma once

#include "updates/update_state.h"

namespace updates {

/// Asks the feed `first_wait` after the start and then every 6 hours; every 30 minutes while something failed
/// or is unfinished. Fetches what it finds. With automatic updates off it asks only whether a version that is
/// ready is still offered. `feed_changed` ends a wait early.
void follow_feed(UpdateState& state, WakeUp& feed_changed, std::chrono::seconds first_wait,
                 const std::stop_token& stop, const Clock& clock = system_clock());

}  // namespace updates
