/*
 * Reports a fresh sign-in to the service with the computer's name and system. It sends the token
 * the client holds at that moment, so the client must have been given it before.
 */
#include "sign_in/login_log.h"

#include "api/plain.h"
#include "api/this_computer.h"
#include "base/logging.h"

namespace sign_in {

namespace {

struct LoginLog {
  std::string device_name;
  std::string os_info;
  std::string platform = "desktop";
  std::string provider = "oauth";

  static constexpr auto fields = record::fields(
      record::field("device_name", &LoginLog::device_name), record::field("os_info", &LoginLog::os_info),
      record::field("platform", &LoginLog::platform), record::field("provider", &LoginLog::provider));
};

std::string operating_system() {
  const api::OperatingSystem system = api::os_name_and_version();
  if (!system.name) return "macos (x86_64)";
  // A name "macOS" with version "14.5" gives "macOS 14.5"; without a version the name stands
  // alone.
  return system.version ? *system.name + " " + *system.version : *system.name;
}

}  // namespace

void send_login_log(const api::ApiClient& client) {
  const std::optional<std::string> token = client.get_token();
  if (!token) return;
  // platform and provider keep the defaults of the struct.
  const LoginLog log{.device_name = api::hostname(), .os_info = operating_system()};
  const api::http::Outcome outcome =
      client.send(client.post("/api/v1/auth/login-log", log).with_bearer(token));
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  // Only an answer that refuses is logged here; without an answer the pointer is null and the
  // function just ends.
  if (answer != nullptr && !answer->is_success()) {
    logging::warn("Failed to send login log: {}", api::plain::status_text(answer->status));
  }
}

}  // namespace sign_in
