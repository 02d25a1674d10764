#pragma once

#include "shell/app.h"

namespace service_handover {

/// A step of the start, after protection itself: from now on the monitors and the person's records follow the
/// protection service as it comes and goes.
Result<> follow_protection_service(shell::App& app);

}  // namespace service_handover
