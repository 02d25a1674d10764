#pragma once

#include <optional>

#include "base/files.h"

namespace platform {

/// Whether the file's content can't change from here on without a new time of change. A program that writes
/// through a mapping sets that time once, and then not again before the system writes the file back: this
/// begins it. Disks in memory write nothing back, and simple disks have no such time.
bool shows_next_change(const OpenFile& file);

/// When the file came into being; nothing where the disk doesn't keep that. Of a link it is the link's own.
std::optional<times::Time> created(const std::filesystem::path& path);

}  // namespace platform
