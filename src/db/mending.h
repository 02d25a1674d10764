#pragma once

#include <chrono>
#include <filesystem>

#include "db/sqlite.h"

/// What becomes of a store whose file was damaged, by a power cut or a failing disk.
namespace db::mending {

/// The setting that says when the store was mended, until the person has been told.
inline constexpr const char* kMended = "store_mended";

/// Ends a mending that was cut off when the program last died; nothing when none was. Called before anything
/// else reads the file, which may have had no name until now, and be a new one.
Result<> go_on(const std::filesystem::path& file);

/// Opens the store's file for writing, mended where it was damaged: a new one has every row that can still be
/// read, and indexes of its own. Unless that is all there was, the damaged one is kept as "NAME.damaged-1"
/// (the first free number), and kMended tells of it. However the program dies meanwhile, nothing is lost.
///
/// A full disk, a lock or a missing right is no damage, and changes nothing. The cache of file digests, the
/// only large table, isn't looked at: it mends itself. No other part of the program may have the file open.
Result<Sqlite> open_mended(const std::filesystem::path& file, std::chrono::milliseconds busy_time_out);

}  // namespace db::mending
