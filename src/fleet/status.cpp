#include "fleet/status.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>

#include "fleet/membership.h"

namespace fleet {

namespace {

constexpr std::array kShared = {
    "This computer's name, system version and Smart App Control setting, and Quelvane version",
    "Which protection modules are on, whether the Quelvane app is open, and the security score",
    "Security check results (firewall, disk encryption, Remote Desktop, guest account…)",
    "How many system updates are waiting",
    "Threats Quelvane finds after you join: their name, file location, whether they were quarantined, and "
    "which you marked reviewed here",
    "Installed programs, whether each has an update, and which you have not opened for 90 days or more — "
    "never when you use them",
    "Device health: battery wear, disk health, memory errors and whether the camera works, as the system "
    "reports them, and which network adapters are connected — never what goes over them, nor when the "
    "camera is used",
    "Quick fixes run on this computer (Performance → Quick Fixes): which one, when, whether it worked, and "
    "the user who ran it",
    "What's Watching, when your company's plan includes it: what on this computer can see what is done "
    "online or control it (proxies, certificates, browser policies and extensions, remote-access and "
    "monitoring programs, who manages it), the verdict on each and whether you marked it known here, and "
    "what removed programs left behind — never what you do online",
    "Whether your company has cut this computer off the network, and since when"};

/// The list names who agreed; the computer's own membership has the empty name.
bool programs_shared(db::Database& store) {
  const auto agreed = store.get_list<std::string>("fleet_programs_by").value_or({});
  return std::ranges::find(agreed, "") != agreed.end();
}

}  // namespace

FleetStatus status_for(db::Database& store) {
  const auto setting = [&](const char* key) {
    std::string value = store.setting_or(key, "");
    return value.empty() ? std::nullopt : std::optional(std::move(value));
  };
  const Membership membership = find_membership(store).value_or({});
  FleetStatus status{.enrolled = membership.token.has_value(),
                     .organization = setting("fleet_org_name"),
                     .last_report_at = setting("fleet_last_report_at"),
                     .last_error = setting("fleet_last_error"),
                     .shared = {kShared.begin(), kShared.end()}};
  if (membership.unreadable) {
    status.last_error = fmt::format(
        "This computer is in {}, but its enrollment does not open on this computer, so it is not reporting "
        "there. Join again below, or ask whoever manages it.",
        status.organization.value_or("a workspace"));
  }
  if (status.enrolled) {
    status.programs_shared = programs_shared(store);
    status.own = store.setting_or("fleet_own", "") == "true";
  }
  return status;
}

Result<FleetStatus> current_status(db::Database& store, protection_service::ServiceLink& link) {
  if (link.delegated()) return link.call<FleetStatus>({"fleet_status"});
  return status_for(store);
}

}  // namespace fleet
