#pragma once

#include "shell/app.h"

namespace console {

/// A step of the start, behind everything that a report tells of and orders work with.
Result<> start_reporting(shell::App& app);

}  // namespace console
