#pragma once

#include <stop_token>
#include <string>
#include <vector>

#include "base/ip_address.h"

/// Asks the system where a name leads, or reads an address written as such. None when it doesn't say so
/// within 6 seconds.
std::vector<IpAddress> look_up(const std::string& host, std::stop_token stop);
