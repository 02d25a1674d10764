#pragma once

#include <optional>
#include <vector>

#include "base/times.h"
#include "state/types.h"

namespace db {

/// When the last full scan ended, however it ended; nothing when there was none.
std::optional<times::Time> last_full_scan_of(const std::vector<types::ScanHistoryEntry>& history);

}  // namespace db
