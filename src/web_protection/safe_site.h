#pragma once

#include "api/client.h"

namespace web_protection {

/// Tells the cloud service, for the person who is signed in, that a stopped site is no scam. Waits for it.
/// Fails with a sentence for the person.
Result<> report_safe_site(const api::ApiClient& client, const std::string& host);

}  // namespace web_protection
