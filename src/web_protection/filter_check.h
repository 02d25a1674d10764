#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/ip_address.h"

namespace web_protection {

/// Whether this computer's lookups pass the filter, as the page reads it: "works", "passed" or "offline".
/// Looks up the test site, which the filter always stops, and waits up to 12 seconds for it.
std::string check_filter(const std::stop_token& stop);

/// What look_up() found.
using LookUp = std::optional<std::vector<IpAddress>>;
/// The same from what was found for the test site, and for another one.
std::string judge_lookups(const LookUp& test_site, const LookUp& other);

}  // namespace web_protection
