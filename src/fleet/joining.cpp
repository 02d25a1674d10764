/*
 * Trades an enrollment key for a membership and stores it. `enroll` first checks what it can
 * without the console, reads the present membership, sends the request, and then lets `keep` write
 * the result only if that membership is still as it was read. The order matters: once the console
 * has answered, it has to be told when the result can't be kept.
 */
#include "fleet/joining.h"

#include "api/address.h"
#include "api/plain.h"
#include "api/this_computer.h"
#include "base/logging.h"
#include "base/text.h"
#include "base/version.h"
#include "fleet/calls.h"
#include "fleet/device_token.h"
#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

namespace {

// Fails when the store can't provide the machine id; the request is then never sent.
Result<EnrollRequest> request_with(db::Database& store, std::string_view key) {
  const api::OperatingSystem system = api::os_name_and_version();
  const std::string machine = TRY(machine_id(store));
  return EnrollRequest{.enrollment_key = std::string(key),
                       .machine_id = machine,
                       .hostname = api::hostname(),
                       .os_name = system.name,
                       .os_version = system.version,
                       .arch = "x86_64",
                       .app_version = std::string(kVersion),
                       .install_source = "direct"};
}

/// Joining agrees to share the installed programs: the list that was in sight tells of them.
std::map<std::string, std::string> settings_of(const Enrollment& enrollment,
                                               const std::string& sealed_token) {
  const std::string this_computer = record::write(std::vector<std::string>{""});
  // The text "true" is what `leave` compares kOwn with, so the two must stay alike.
  return {{settings::kToken, sealed_token},
          {settings::kOrganization, enrollment.organization.name},
          {settings::kOwn, enrollment.organization.own ? "true" : ""},
          {settings::kDeviceId, enrollment.device_id},
          {settings::kEnrolledAt, times::rfc3339(times::now())},
          {settings::kProgramsBy, this_computer},
          {settings::kLastError, ""}};
}

Result<> keep(db::Database& store, const Membership& before, const Enrollment& enrollment) {
  // Sealed before the store is touched, so a keychain that refuses leaves the old membership
  // whole.
  const std::string sealed = TRY(seal_token(enrollment.device_token));
  // `before.stored` is the setting and text seen before the console was asked. With no membership
  // it is kToken without a token, so a join that finished meanwhile is noticed too.
  const bool kept = TRY(store.change_settings(before.stored, [&](db::SettingsInHand& in_hand) -> Result<> {
    // Must come before the new values: it reads the old kProgramsBy to find which program lists to
    // empty, and the loop below replaces that setting.
    TRY(clear_membership(in_hand));
    for (const auto& [key, value] : settings_of(enrollment, sealed)) TRY(in_hand.set(key, value));
    return {};
  }));
  if (kept) return {};
  return error::config(
      "This computer joined or left a workspace in the meantime. Look here again, then try once more.");
}

}  // namespace

Result<> enroll(db::Database& store, const api::ApiClient& client, std::string_view typed) {
  constexpr std::size_t kLongest = 100;
  const std::string_view key = text::trim(typed);
  // The size is taken after trimming and counts bytes: 100 pass, 101 are turned away.
  if (key.empty() || key.size() > kLongest)
    return error::config("Paste the enrollment key from your organisation's fleet console.");
  // Asked before the keychain: setting that up would not help.
  if (api::http::is_made_up(client.request("/").url)) return api::plain::no_service();
  // Has to succeed before the request, or the console could admit a computer that can't keep its
  // token.
  TRY(can_keep_token());
  // Read before the request, not after it: a change made during the wait would otherwise look like
  // the starting state and be overwritten.
  const Membership before = TRY(find_membership(store));
  const Answered<Enrollment> answered = send_enrollment(client, TRY(request_with(store, key)));
  if (const auto* failure = std::get_if<FleetCallError>(&answered)) return error::config(failure->message);
  const auto& enrollment = std::get<Enrollment>(answered);
  const Result<> kept = keep(store, before, enrollment);
  if (!kept.ok()) {
    // The console counts this computer as a member by now.
    if (const auto failure = send_leaving(client, enrollment.device_token))
      logging::warn("The console was not told that this computer did not join: {}", failure->message);
    // The person learns why the membership was not kept; that the console could not be told goes
    // to the log only.
    return kept;
  }
  logging::info("Joined fleet of {}", enrollment.organization.name);
  return {};
}

}  // namespace fleet
