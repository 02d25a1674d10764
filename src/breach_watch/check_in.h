#pragma once

#include "api/client.h"
#include "base/clock.h"

/// Tells the cloud service from time to time which computer a signed-in person uses.
namespace check_in {

/// What is sent.
struct CheckIn {
  std::string device_name;
  std::optional<std::string> os_name;
  std::optional<std::string> os_version;
  std::string app_version;
  /// Only Windows has it.
  std::optional<std::string> smart_app_control;

  static constexpr auto fields = record::fields(
      record::field("device_name", &CheckIn::device_name), record::field("os_name", &CheckIn::os_name),
      record::field("os_version", &CheckIn::os_version), record::field("app_version", &CheckIn::app_version),
      record::left_out("smart_app_control", &CheckIn::smart_app_control));
};
CheckIn body(std::string_view app_version);

/// Checks in after the first pause, then every six hours, sooner after a failure, and at once when
/// `signed_in` is raised. While the client has no token, `resume` is called now and then: it may find one by
/// then. Returns when `stop` is requested.
void keep_checking_in(const api::ApiClient& client, const std::function<void()>& resume, WakeUp& signed_in,
                      const Clock& clock, const std::stop_token& stop, std::chrono::seconds first_pause);

}  // namespace check_in
