#pragma once

#include "base/files.h"

namespace platform {

/// Whether the file's content can't change from here on without a new time of change. A program that writes
/// through a mapping sets that time once, and then not again before the system writes the file back: this
/// begins it. Disks in memory write nothing back, and simple disks have no such time.
bool shows_next_change(const OpenFile& file);

}  // namespace platform
