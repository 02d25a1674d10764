#pragma once

#include "api/client.h"

namespace sign_in {

/// Tells the service which computer has signed in, for the person's list of sign-ins. A failure changes
/// nothing.
void send_login_log(const api::ApiClient& client);

}  // namespace sign_in
