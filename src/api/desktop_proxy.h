#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <string>

namespace api::http {

/// The proxy that leads to an address, as the library that connects takes it: that of the desktop's settings,
/// or else the environment's. Empty for none, as to this computer itself. Nothing when nobody tells within a
/// few seconds, by the deadline or before `stop`: then there may be one.
std::optional<std::string> desktop_proxy(const std::string& url,
                                         std::chrono::steady_clock::time_point deadline,
                                         std::stop_token stop);

}  // namespace api::http
