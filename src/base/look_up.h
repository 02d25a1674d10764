#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/ip_address.h"

/// Asks the system where a name leads, or reads an address written as such. An empty list for a name that
/// leads nowhere; nothing when nobody tells within 6 seconds.
std::optional<std::vector<IpAddress>> look_up(const std::string& host, std::stop_token stop);
