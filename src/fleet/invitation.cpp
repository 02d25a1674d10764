/*
 * Finds out whether the signed-in account can join without a typed key, and keeps the last refusal
 * in one setting. Both questions go through `ask_assignment`, but failures part ways: `invitation`
 * shows nothing, while `invited_code` passes the message on.
 */
#include "fleet/invitation.h"

#include "fleet/calls.h"
#include "fleet/membership.h"
#include "fleet/settings.h"
#include "fleet/status.h"

namespace fleet {

namespace {

Result<bool> is_member(db::Database& store, protection_service::ServiceLink& link) {
  if (link.delegated()) return TRY(link.call<FleetStatus>({"fleet_status"})).enrolled;
  // A local membership that can't be read, or whose token doesn't open, counts as none.
  const auto membership = find_membership(store);
  return membership.ok() && membership->token;
}

}  // namespace

Result<std::optional<Invitation>> invitation(db::Database& store, const api::ApiClient& client,
                                             protection_service::ServiceLink& link) {
  const auto none = std::optional<Invitation>();
  // Checked first, so that for a member the console is not asked.
  if (TRY(is_member(store, link))) return none;
  const auto answered = ask_assignment(client);
  const auto* assignment = std::get_if<std::optional<Assignment>>(&answered);
  // A null pointer means that the call failed, an empty optional that there is no assignment.
  if (assignment == nullptr || !*assignment) return none;
  // Bound by position, so the names must follow the order of the members of `Assignment`.
  const auto& [organization, code, own, asked, prompt] = **assignment;
  // One name is kept: after declining A and then B, an invitation from A no longer counts as
  // declined.
  const bool declined = !asked && store.setting_or(settings::kInvitationDeclined, "") == organization.name;
  return std::optional(Invitation{organization.name, own, prompt, declined});
}

Result<std::string> invited_code(const api::ApiClient& client) {
  const auto answered = ask_assignment(client);
  if (const auto* failure = std::get_if<FleetCallError>(&answered)) return error::config(failure->message);
  const auto& assignment = std::get<std::optional<Assignment>>(answered);
  if (assignment) return assignment->enrollment_code;
  return error::config(
      "There is nothing to join with this account now. Sign in with the account your invitation went to, or "
      "with your own.");
}

void decline_invitation(db::Database& store, std::string_view organization) {
  store.set_setting(settings::kInvitationDeclined, organization).ignore();
}

}  // namespace fleet
