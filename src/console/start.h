#pragma once

#include "shell/app.h"

namespace console {

/// Two steps of the start, behind everything that a report tells of and orders work with: the reports to the
/// company's console, and the list of installed programs for them.
Result<> start_reporting(shell::App& app);
Result<> start_listing_programs(shell::App& app);

}  // namespace console
