/*
 * Asks the service to forget one sign-in and gives it five seconds; whatever goes wrong is only
 * logged, so the caller learns nothing of it.
 */
#include "api/end_session.h"

#include "api/plain.h"
#include "base/logging.h"

namespace api {

namespace {

constexpr std::string_view kRefused = "Could not end the sign-in on the server: ";

}  // namespace

void end_session_quietly(const ApiClient& client, const std::string& token) {
  http::Request request = client.request("/api/v1/desktop/session", "DELETE");
  request.longest = std::chrono::seconds(5);
  // The token is the caller's own, so this still works when the client has cleared or replaced the
  // one it holds.
  const http::Outcome outcome = client.send(request.with_bearer(token));
  if (const auto* failure = std::get_if<http::Failure>(&outcome)) {
    if (failure->kind == http::Failure::Kind::TimedOut) {
      logging::warn("Ending the sign-in on the server timed out");
    } else {
      logging::warn("{}Network error: {}", kRefused, failure->reason);
    }
    return;
  }
  const http::Answer& answer = std::get<http::Answer>(outcome);
  // 401: the service has forgotten the token already.
  if (answer.is_success() || answer.status == 401) return;
  logging::warn("{}Sign-out refused ({})", kRefused, plain::status_text(answer.status));
}

}  // namespace api
