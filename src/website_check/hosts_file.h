#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/ip_address.h"

namespace website_check {

/// The address that this computer's hosts file gives the name.
std::optional<IpAddress> find_in_hosts_file(const std::string& host);
/// The same in the text of such a file.
std::optional<IpAddress> find_in_hosts(std::string_view hosts, std::string_view host);

}  // namespace website_check
