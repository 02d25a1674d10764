#pragma once

#include "api/client.h"
#include "website_check/seen.h"

namespace website_check {

/// What the cloud service sees of a website, from outside this computer's network.
struct ServiceView {
  /// The service's time.
  std::optional<std::chrono::sys_seconds> time;
  std::variant<NotSeenOutside, ServiceCertificate> outside = NotSeenOutside::NotAsked;
  std::vector<IpAddress> addresses;
  /// The service answered, whatever it said.
  bool answered = false;
  /// This computer doesn't trust the service's own certificate.
  bool refused = false;
};

/// Without a host it only tells whether the service answers, and its time.
ServiceView ask_service_about(const api::ApiClient& service, const std::optional<std::string>& host);

}  // namespace website_check
