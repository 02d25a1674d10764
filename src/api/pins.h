#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/ip_address.h"

/// Where some hosts are, for while no name can be looked up. Clients made for it go by these addresses; see
/// http::Route.
namespace api {

/// Addresses by host name.
using Pins = std::map<std::string, std::vector<IpAddress>>;

/// Replaces the pins of this process; nothing ends the pinning. From any thread.
void set_pins(const std::optional<Pins>& pins);
/// The names in lower case.
Pins current_pins();

}  // namespace api
