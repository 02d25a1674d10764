#pragma once

#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/ip_address.h"

namespace website_check {

/// Asks the system where a name leads, or reads an address written as such. None when it doesn't say so
/// within 6 seconds.
std::vector<IpAddress> look_up(const std::string& host, std::stop_token stop);

/// The address that this computer's hosts file gives the name.
std::optional<IpAddress> find_in_hosts_file(const std::string& host);
/// The same in the text of such a file.
std::optional<IpAddress> find_in_hosts(std::string_view hosts, std::string_view host);

}  // namespace website_check
