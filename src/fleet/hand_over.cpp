/*
 * Packs the membership for the protection service and later clears the local copy. Packing changes
 * nothing in the store. The `stored` value found while packing ties the second step to the same
 * token.
 */
#include "fleet/hand_over.h"

#include "fleet/membership.h"
#include "fleet/settings.h"

namespace fleet {

Result<std::optional<FleetHandOver>> hand_over(db::Database& store) {
  const Membership membership = TRY(find_membership(store));
  if (!membership.token) return std::optional<FleetHandOver>();
  return std::optional(FleetHandOver{.token = *membership.token,
                                     .organization = settings::find(store, settings::kOrganization),
                                     .device_id = settings::find(store, settings::kDeviceId),
                                     .enrolled_at = settings::find(store, settings::kEnrolledAt),
                                     .last_report = settings::find(store, settings::kLastReportAt),
                                     .stored = membership.stored});
}

Result<bool> forget_enrollment(db::Database& store, const FleetHandOver& handed_over) {
  // Clears without marking the token as left, unlike `end_membership`: the membership goes on
  // elsewhere.
  return store.change_settings(handed_over.stored, clear_membership);
}

}  // namespace fleet
