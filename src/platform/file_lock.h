#pragma once

#include <filesystem>

#include "base/files.h"

namespace platform {

/// Waits until no other process, and nobody else in this one, holds the file, which is created when missing.
/// It is held until the result goes, or the process. Only for work that takes a moment. An Io error when the
/// file can't be opened or its disk knows no locks.
Result<OpenFile> lock_file(const std::filesystem::path& path);

/// Takes one byte of the file, open for writing, from all who lock it in parts, as databases do. It is held
/// as long as the file is open here. Never waits: fails when somebody has that byte, or when the disk knows
/// no such locks.
Result<> lock_byte(const OpenFile& file, uint64_t byte);

}  // namespace platform
