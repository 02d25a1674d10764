#pragma once

#include <array>

#include "db/database.h"

/// The settings of a membership. A cleared one holds the empty text, which reads like a missing one.
namespace fleet::settings {

inline constexpr const char* kToken = "fleet_device_token_sealed";
/// Older stores kept the token in the clear.
inline constexpr const char* kClearToken = "fleet_device_token";
inline constexpr const char* kOrganization = "fleet_org_name";
inline constexpr const char* kOwn = "fleet_own";
inline constexpr const char* kDeviceId = "fleet_device_id";
inline constexpr const char* kEnrolledAt = "fleet_enrolled_at";
inline constexpr const char* kMemberSince = "fleet_member_since";
inline constexpr const char* kLastReportAt = "fleet_last_report_at";
/// Who agreed to share the installed programs: a list of names. The computer's own membership has the empty
/// one.
inline constexpr const char* kProgramsBy = "fleet_programs_by";
/// With such a name behind it: the programs that were listed for it.
inline constexpr const char* kProgramsOf = "fleet_programs_of:";
/// Which of such names belong to the membership; the empty one always does. Other editions write it.
inline constexpr const char* kJoinedBy = "fleet_joined_by";
inline constexpr const char* kProgramsSent = "fleet_programs_sent";
inline constexpr const char* kWatching = "fleet_watching";
inline constexpr const char* kWatchingSent = "fleet_watching_sent";
/// The names under which people were told that the console sees What's Watching.
inline constexpr const char* kWatchingTold = "fleet_watching_told";
inline constexpr const char* kQuickFixes = "fleet_quick_fixes";
inline constexpr const char* kWebBlocks = "fleet_web_blocks";
inline constexpr const char* kThreatsSent = "fleet_threats_sent";
inline constexpr const char* kReviewsToSend = "fleet_reviews_to_send";
inline constexpr const char* kConsoleWaiting = "fleet_console_waiting";
/// The orders that the membership's console has named and still waits to hear of.
inline constexpr const char* kActionsAwaited = "fleet_actions_awaited";

/// What belongs to one membership and must not reach the next: leaving and joining clear it all. A new
/// setting of this kind is a line here.
inline constexpr std::array kOfOneMembership = {kToken,
                                                kClearToken,
                                                kOrganization,
                                                kOwn,
                                                kDeviceId,
                                                kEnrolledAt,
                                                kMemberSince,
                                                kLastReportAt,
                                                kProgramsBy,
                                                kProgramsSent,
                                                kWatching,
                                                kWatchingSent,
                                                kWatchingTold,
                                                kQuickFixes,
                                                kWebBlocks,
                                                kThreatsSent,
                                                kReviewsToSend,
                                                kConsoleWaiting,
                                                kActionsAwaited,
                                                kJoinedBy,
                                                "fleet_web_protection_company"};

/// These outlive a membership.
inline constexpr const char* kLastError = "fleet_last_error";
inline constexpr const char* kMachineSeed = "fleet_machine_seed";
inline constexpr const char* kTokensLeft = "fleet_tokens_left";
inline constexpr const char* kInvitationDeclined = "fleet_invitation_declined";
inline constexpr const char* kConsoleChanges = "fleet_console_changes";
/// The console may name an order again to a computer that left and came back.
inline constexpr const char* kActionsTaken = "fleet_actions_taken";
inline constexpr const char* kActionResults = "fleet_action_results";

/// For what is shown or handed on: nothing also for a setting that can't be read.
inline std::optional<std::string> find(db::Database& store, const char* key) {
  std::string value = store.setting_or(key, "");
  return value.empty() ? std::nullopt : std::optional(std::move(value));
}

}  // namespace fleet::settings
