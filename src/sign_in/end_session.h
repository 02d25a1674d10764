#pragma once

#include "api/client.h"

namespace sign_in {

/// Tells the service that a sign-in has ended, so that its token opens nothing any more. Waits 5 seconds at
/// most; a failure is only logged.
void end_session_quietly(const api::ApiClient& client, const std::string& token);

}  // namespace sign_in
