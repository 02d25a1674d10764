#include "fleet/membership.h"

namespace fleet {

Result<Membership> find_membership(db::Database& store) {
  Membership membership;
  // An older store may keep the token unsealed, under the second name.
  for (const char* key : {"fleet_device_token_sealed", "fleet_device_token"}) {
    const auto kept = TRY(store.get_setting(key));
    if (membership.stored.key.empty()) membership.stored = {key, kept};
    if (!kept || kept->empty()) continue;
    const auto opened = local_secret::open_text(*kept, local_secret::Purpose::FleetDeviceToken);
    if (opened.ok()) return Membership{.token = opened->value_or(*kept), .stored = {key, kept}};
    if (!membership.unreadable) {
      membership.unreadable = opened.error().message;
      membership.stored = {key, kept};
    }
  }
  return membership;
}

}  // namespace fleet
