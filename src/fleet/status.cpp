/*
 * Puts the state of the membership together from one look at the token and from several settings.
 * A token that doesn't open makes the computer count as not enrolled, and an explanation takes the
 * place of the kept error. While the protection service carries the work, current_status() asks
 * it, and this process's store is not read.
 */
#include "fleet/status.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>

#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

namespace {

/// What the reports of this edition tell, in the words of all editions.
constexpr std::array kShared = {
    "This computer's name and system version, and the versions of Quelvane and its threat database",
    "Which protection modules are on, whether the Quelvane app is open, and the security score",
    "Security check results (firewall, disk encryption, Remote Desktop, guest account…)",
    "When this computer was last scanned, and in numbers, also from before you join: scans, watched files, "
    "threats, files in quarantine and alerts to review",
    "Threats Quelvane finds after you join: their name, file location, when they were found, what became of "
    "them (quarantined, marked safe, restored…), and which you marked reviewed here",
    "Installed programs, whether each has an update, and which you have not opened for 90 days or more — "
    "never when you use them",
    "Quick fixes run on this computer (Performance → Quick Fixes): which one, when, and whether it worked",
    "Harmful sites that Quelvane stopped: which one, when, and why"};

/// The list names who agreed; the computer's own membership has the empty name.
bool programs_shared(db::Database& store) {
  // A list that can't be read counts as one on which nobody agreed.
  const auto agreed = store.get_list<std::string>(settings::kProgramsBy).value_or({});
  return std::ranges::find(agreed, "") != agreed.end();
}

}  // namespace

FleetStatus status_for(db::Database& store) {
  // When the store fails, this is an empty Membership with neither token nor `unreadable`, so the
  // status looks like that of a computer in no company.
  const Membership membership = find_membership(store).value_or({});
  FleetStatus status{.enrolled = membership.token.has_value(),
                     .organization = settings::find(store, settings::kOrganization),
                     .last_report_at = settings::find(store, settings::kLastReportAt),
                     .last_error = settings::find(store, settings::kLastError),
                     .shared = {kShared.begin(), kShared.end()}};
  if (membership.unreadable) {
    // Changes only the status handed out; the stored error stays as it is.
    status.last_error = fmt::format(
        "This computer is in {}, but its enrollment does not open on this computer, so it is not reporting "
        "there. Join again below, or ask whoever manages it.",
        status.organization.value_or("a workspace"));
  }
  // For a computer that is no member `programs_shared` keeps no value, so that "no member" and
  // "did not agree" can be told apart.
  if (status.enrolled) {
    status.programs_shared = programs_shared(store);
    status.own = store.setting_or(settings::kOwn, "") == "true";
  }
  return status;
}

Result<FleetStatus> current_status(db::Database& store, protection_service::ServiceLink& link) {
  if (link.delegated()) return link.call<FleetStatus>({"fleet_status"});
  return status_for(store);
}

}  // namespace fleet
