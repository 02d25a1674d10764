#pragma once

#include "api/client.h"
#include "db/database.h"

namespace fleet {

/// Takes this computer out of its company or workspace, whatever the console answers; when that could not be
/// told, the status says so. Does nothing without a membership. Fails only when the store does. Waits for the
/// service and the keychain.
Result<> leave(db::Database& store, const api::ApiClient& client);

}  // namespace fleet
