#pragma once

#include "api/client.h"
#include "website_check/seen.h"

namespace website_check {

/// What a page that always reads the same tells of the network.
struct Connectivity {
  /// From an answer that nobody on the way has changed.
  std::optional<std::chrono::sys_seconds> time;
  /// The network answered with a page of its own, as before a sign-in.
  bool sign_in_page = false;
  bool answered = false;
};

/// Asks for the test page, and then, when that told nothing, for the cloud service in plain http.
Connectivity look_at_network(const api::http::Client& http, const api::ApiClient& service,
                             const std::stop_token& stop);

/// Opened in a browser, it lets a network's sign-in page appear.
std::string sign_in_address();

}  // namespace website_check
