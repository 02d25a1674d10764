#pragma once

#include "shell/app.h"

namespace scans {

/// A step of the start: from now on scans run by themselves when they are due.
Result<> follow_scan_schedule(shell::App& app);

}  // namespace scans
