#pragma once

#include "base/files.h"

namespace platform {

/// Whether the file can't change without a new time of change, at the latest half a minute later, when the
/// system writes it back. Disks in memory write nothing back, and simple disks have no such time.
bool has_times_of_change(const OpenFile& file);

}  // namespace platform
