/*
 * Runs a loop that posts this computer's name, system and program version with the token of the
 * signed-in person. Each round sets the pause before the next one, and raising signed_in cuts that
 * pause short.
 */
#include "breach_watch/check_in.h"

#include "api/plain.h"
#include "api/this_computer.h"
#include "base/logging.h"
#include "base/version.h"

namespace check_in {

using namespace std::chrono_literals;

namespace {

Result<> check_in(const api::ApiClient& client) {
  const std::optional<std::string> token = client.get_token();
  // The token is fetched anew and may be gone since the loop tested for it.
  if (!token) return error::config("Not signed in");
  const api::http::Outcome outcome =
      client.send(client.post("/api/v1/desktop/check-in", body(kVersion)).with_bearer(token));
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome))
    return api::plain::network_error(*failure);
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (answer.is_success()) return {};
  return error::config("Check-in refused (" + api::plain::status_text(answer.status) + ")");
}

}  // namespace

CheckIn body(std::string_view app_version) {
  const api::OperatingSystem system = api::os_name_and_version();
  return {.device_name = api::hostname(),
          .os_name = system.name,
          .os_version = system.version,
          .app_version = std::string(app_version)};
}

void keep_checking_in(const api::ApiClient& client, const std::function<void()>& resume, WakeUp& signed_in,
                      const Clock& clock, const std::stop_token& stop, std::chrono::seconds first_pause) {
  for (std::chrono::seconds pause = first_pause; clock.wait(stop, pause, {&signed_in});) {
    // Set before the round can end early, so a missing token and a failed request both lead to
    // another try after 15 minutes. Only a success makes it six hours.
    pause = 15min;
    if (!client.is_authenticated()) resume();
    // Asked a second time because resume may just have found a token.
    if (!client.is_authenticated()) continue;
    const Result<> done = check_in(client);
    if (done.ok()) pause = 6h;
    else if (!api::plain::was_stopped(done.error()))
      logging::warn("Check-in failed: {}", done.error().message);
  }
}

}  // namespace check_in
