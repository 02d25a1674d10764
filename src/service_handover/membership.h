#pragma once

#include "db/database.h"
#include "protection_service/transport.h"

namespace service_handover {

/// Gives the membership in a company to the service, which holds it alone from then on. True also when there
/// is none; false when the service did not keep it. Fails when it does not answer.
Result<bool> hand_over_membership(db::Database& store, protection_service::Ipc& service);

}  // namespace service_handover
