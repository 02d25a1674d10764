#pragma once

#include "db/remembered.h"
#include "protection_service/transport.h"

namespace service_handover {

/// Hands the service what was found here while it was away and still waits for a decision: it decides, and
/// the pages list what it knows. The first call asks it what it has already. What it refuses is not sent
/// again. Fails when it does not answer.
Result<> hand_over_findings(db::Database& store, db::Remembered& known, protection_service::Ipc& service);

}  // namespace service_handover
