/*
 * Ties the shell's fleet commands to the functions that do the work, and decides where that work
 * happens. While the link is delegated, joining, leaving and reporting at once go to the
 * protection service as calls; otherwise they run against the local store. A typed key and an
 * invitation share one path, `join`, which raises a signal to list the programs once it has
 * succeeded. Refused invitations are noted in the local store either way.
 */
#include "fleet/commands.h"

#include "fleet/invitation.h"
#include "fleet/joining.h"
#include "fleet/leaving.h"
#include "fleet/report_signal.h"
#include "fleet/status.h"

namespace fleet {

namespace {

using Store = Shared<db::Database>;
using Client = Shared<api::ApiClient>;
using Link = Shared<protection_service::ServiceLink>;
using Signal = Shared<ReportSignal>;

/// Whoever holds the membership joins.
Result<FleetStatus> join(db::Database& store, const api::ApiClient& client,
                         protection_service::ServiceLink& link, ReportSignal& signal,
                         const std::string& key) {
  // The service's answer is already the new status, so the local store is not read here. TRY
  // returns on failure, so the signal stays down when the service did not join.
  if (link.delegated()) {
    FleetStatus status = TRY(link.call<FleetStatus>({"fleet_enroll", {{"key", key}}}));
    signal.list_programs.raise();
    return status;
  }
  TRY(enroll(store, client, key));
  signal.list_programs.raise();
  return status_for(store);
}

// Returns the status after leaving. Leaving one's own workspace also counts as declining its
// invitation: the local path gets that from `leave`, the delegated one has to note it here.
Result<FleetStatus> leave_for_good(db::Database& store, const api::ApiClient& client,
                                   protection_service::ServiceLink& link) {
  if (!link.delegated()) {
    TRY(leave(store, client));
    return status_for(store);
  }
  // Asked before leaving, while the status can still name the workspace. A failure is not passed
  // on: it only costs the note below, and the leaving goes ahead.
  const auto before = link.call<FleetStatus>({"fleet_status"});
  FleetStatus status = TRY(link.call<FleetStatus>({"fleet_leave"}));
  if (before.ok() && before->enrolled && before->own && before->organization)
    decline_invitation(store, *before->organization);
  return status;
}

}  // namespace

void add_fleet_commands(shell::Commands& commands) {
  commands.add("fleet_status", [](Store store, Link link) { return current_status(*store, *link); });
  commands.add("fleet_report_now", [](Signal signal, Link link) -> Result<> {
    // When delegated, only the service is asked and the local signal is not raised.
    if (link->delegated()) return link->call({"fleet_report_now"});
    signal->report_now.raise();
    return {};
  });
  commands.add("fleet_enroll",
               [](Arg<"enrollmentKey", std::string> key, Store store, Client client, Link link,
                  Signal signal) { return join(*store, *client, *link, *signal, *key); });
  commands.add("fleet_join_invitation",
               [](Store store, Client client, Link link, Signal signal) -> Result<FleetStatus> {
                 // The code takes the place of a typed key. Without one the command ends here with
                 // the message for the person, before anything is joined.
                 const std::string code = TRY(invited_code(*client));
                 FleetStatus status = TRY(join(*store, *client, *link, *signal, code));
                 // Reached only after a successful join, so a failed attempt leaves an earlier
                 // refusal in place.
                 decline_invitation(*store, "");
                 return status;
               });
  commands.add("fleet_invitation",
               [](Store store, Client client, Link link) { return invitation(*store, *client, *link); });
  commands.add("fleet_decline_invitation", [](Arg<"organization", std::string> organization, Store store) {
    decline_invitation(*store, *organization);
  });
  commands.add("fleet_leave",
               [](Store store, Client client, Link link) { return leave_for_good(*store, *client, *link); });
}

}  // namespace fleet
