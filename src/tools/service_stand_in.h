#pragma once

#include <memory>
#include <stop_token>

#include "protection_service/transport.h"

namespace tools {

/// The way to the stand-in for the protection service (tests/protection_service/) whose address the variable
/// QUELVANE_PROTECTION_SERVICE holds; without the variable no service answers. `stop` ends every wait for it.
std::shared_ptr<protection_service::Ipc> reach_stand_in(std::stop_token stop);

}  // namespace tools
