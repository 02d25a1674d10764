#pragma once

#include <stop_token>
#include <string>
#include <vector>

#include "base/ip_address.h"

namespace web_protection {

/// Whether this computer's lookups pass the filter, as the page reads it: "works", "passed" or "offline".
/// Looks up the test site, which the filter always stops, and waits up to 12 seconds for it.
std::string check_filter(const std::stop_token& stop);

/// The same from what was found for the test site, and for another one.
std::string judge_lookups(const std::vector<IpAddress>& test_site, const std::vector<IpAddress>& other);

}  // namespace web_protection
