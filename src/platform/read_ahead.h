#pragma once

#include "base/files.h"

namespace platform {

/// Asks the disk for a file that will be read soon. False when its beginning is in memory already. Never
/// waits.
bool read_ahead(const OpenFile& file);

/// How many files the program may have open.
std::size_t most_open_files();

}  // namespace platform
