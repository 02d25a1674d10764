#include "fleet/leaving.h"

#include "fleet/calls.h"
#include "fleet/invitation.h"
#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

Result<> leave(db::Database& store, const api::ApiClient& client) {
  const Membership membership = TRY(find_membership(store));
  if (!membership.token) return {};
  const bool own = store.setting_or(settings::kOwn, "") == "true";
  const std::string organization = store.setting_or(settings::kOrganization, "");
  const auto failure = send_leaving(client, *membership.token);
  const std::string last_error =
      failure ? "Left on this laptop, but the console could not be told, so it will show this laptop as "
                "offline. " +
                    failure->message
              : "";
  // A report that crossed it may have ended it already. Then it said that the console removed this computer.
  if (!TRY(end_membership(store, membership, last_error)))
    TRY(store.change_settings({{settings::kLastError, last_error}}, {membership.stored.key, ""}));
  if (own && !organization.empty()) decline_invitation(store, organization);
  return {};
}

}  // namespace fleet
