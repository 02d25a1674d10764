#pragma once

#include "protection_service/transport.h"

namespace service_handover {

/// Why the service did not take what a request hands over; nothing when it did. Fails when it did not answer.
inline Result<std::optional<std::string>> refusal(protection_service::Ipc& service,
                                                  const protection_service::Request& request) {
  using namespace protection_service;
  const Reply reply = TRY(service.ask(request));
  if (const auto* refused = std::get_if<Refused>(&reply)) return std::optional(refused->reason);
  if (const auto* needs_admin = std::get_if<NeedsAdmin>(&reply)) return std::optional(needs_admin->reason);
  if (std::holds_alternative<Status>(reply)) return std::optional<std::string>("an unexpected answer");
  return std::optional<std::string>();
}

/// Whether the service answered with a plain yes. Fails when it did not answer.
inline Result<bool> says_yes(protection_service::Ipc& service, const protection_service::Request& request) {
  const protection_service::Reply reply = TRY(service.ask(request));
  const auto* data = std::get_if<protection_service::Data>(&reply);
  return data != nullptr && record::from_json<bool>(data->data).value_or(false);
}

}  // namespace service_handover
