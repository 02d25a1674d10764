#include "fleet/membership.h"

namespace fleet {

bool company_watches(db::Database& store) {
  const bool enrolled = !store.setting_or("fleet_device_token_sealed", "").empty() ||
                        !store.setting_or("fleet_device_token", "").empty();
  return enrolled && store.setting_or("fleet_own", "") != "true";
}

}  // namespace fleet
