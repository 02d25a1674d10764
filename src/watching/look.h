#pragma once

#include <string>
#include <unordered_set>

#include "watching/watch_report.h"

namespace watching {

/// The ids that the person marked as known.
using KnownIds = std::unordered_set<std::string>;

/// Looks what can watch this computer. Only Windows' settings can be read; elsewhere this program's own line
/// is all.
WatchReport look(const ThisApp& this_app, const KnownIds& known);

/// Makes a report of what was found: what is known, how each can be removed, in order and without doubles.
void complete(WatchReport& report, const KnownIds& known);

}  // namespace watching
