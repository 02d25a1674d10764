#pragma once

#include <chrono>
#include <filesystem>

#include "db/sqlite.h"

/// What becomes of a store whose file was damaged, by a power cut or a failing disk.
namespace db::mending {

/// The setting that says when the store was mended, until the person has been told.
inline constexpr const char* kMended = "store_mended";

/// Ends a mending that was cut off when the program last died; nothing when none was. Called before anything
/// else looks at the file, which may have no name at this moment.
Result<> go_on(const std::filesystem::path& file);

/// Opens the store's file for writing, mended where it was damaged: indexes are made anew in place; otherwise
/// the file is kept as "NAME.damaged-1" (the first free number), and a new one has every row that could still
/// be read. However the program dies meanwhile, the next start goes on. What is no damage, like a full disk,
/// a lock or a missing right, is a failure and changes nothing.
///
/// It looks at everything but the cache of file digests, which is the only large table and mends itself. No
/// other part of the program may have the file open.
Result<Sqlite> open_mended(const std::filesystem::path& file, std::chrono::milliseconds busy_time_out);

}  // namespace db::mending
