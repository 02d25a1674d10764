#pragma once

#include "shell/app.h"

namespace protection_service {

/// A step of the start: places the link to the protection service and asks it for its status.
Result<> link_protection_service(shell::App& app);

}  // namespace protection_service
