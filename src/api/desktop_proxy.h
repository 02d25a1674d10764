#pragma once

#include <chrono>
#include <stop_token>
#include <string>

namespace api::http {

/// The proxy that the desktop's settings name for an address, as the library that connects takes it. Empty
/// for none, and when it can't be told within a few seconds, by the deadline or before `stop`.
std::string desktop_proxy(const std::string& url, std::chrono::steady_clock::time_point deadline,
                          std::stop_token stop);

}  // namespace api::http
