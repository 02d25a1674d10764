#pragma once

#include "api/client.h"
#include "db/database.h"

namespace fleet {

/// Joins the company or workspace that issued the key. The new membership is written whole, in place of all
/// that belonged to one before. Fails with the whole message for a person, and then nothing has changed.
/// Waits for the service and the keychain.
Result<> enroll(db::Database& store, const api::ApiClient& client, std::string_view key);

}  // namespace fleet
