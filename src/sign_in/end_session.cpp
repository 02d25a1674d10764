/*
 * Sends one DELETE under the token of the sign-in that ends and sorts the outcome into no answer,
 * an accepted end and a refusal. The caller learns nothing of it.
 */
#include "sign_in/end_session.h"

#include "api/plain.h"
#include "base/logging.h"

namespace sign_in {

namespace {

constexpr std::string_view kRefused = "Could not end the sign-in on the server: ";

}  // namespace

void end_session_quietly(const api::ApiClient& client, const std::string& token) {
  // The token comes as an argument because Session::end() has cleared the client's own by the time
  // it calls this.
  api::http::Request request = client.request("/api/v1/desktop/session", "DELETE");
  request.longest = std::chrono::seconds(5);
  const api::http::Outcome outcome = client.send(request.with_bearer(token));
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome)) {
    if (failure->kind == api::http::Failure::Kind::TimedOut) {
      logging::warn("Ending the sign-in on the server timed out");
    } else if (failure->kind != api::http::Failure::Kind::Stopped) {
      // A request that was stopped isn't logged, unlike the other failures.
      logging::warn("{}Network error: {}", kRefused, failure->reason);
    }
    return;
  }
  const api::http::Answer& answer = std::get<api::http::Answer>(outcome);
  // 401: the service has forgotten the token already.
  if (answer.is_success() || answer.status == 401) return;
  logging::warn("{}Sign-out refused ({})", kRefused, api::plain::status_text(answer.status));
}

}  // namespace sign_in
