#pragma once

#include "base/files.h"

namespace platform {

/// Asks the disk for a file that will be read soon. False when its beginning is in memory already. Never
/// waits.
bool read_ahead(const OpenFile& file);

/// Waits until the disk has brought this part of a file into memory, but not inside the file: it can be let
/// go of at once, however slow the disk is. Has what follows it brought, too. Gives up after a while: whoever
/// reads then waits as usual.
void fetch(const OpenFile& file, uint64_t offset, std::size_t size);

/// How many files the program may have open.
std::size_t most_open_files();

}  // namespace platform
