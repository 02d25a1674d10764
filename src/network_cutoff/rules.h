#pragma once

#include "network_cutoff/state.h"
#include "platform/packet_filter.h"

namespace network_cutoff {

/// What a computer that is cut off still sends and receives, layer by layer: what every network needs, and
/// for the protection service's own program the way to the console.
std::vector<platform::Rule> rules(const Allowed& allowed);

}  // namespace network_cutoff
