#pragma once

#include "db/sqlite.h"
#include "db/stored_pages.h"

namespace db {

/// Writes every row that can still be read of a damaged store into a new one, which has our tables and no row
/// in them. No other page than the row's own is needed for it. Where two have the same key, the newer one
/// stays.
Result<> carry_rows(const StoredPages& damaged, Sqlite& into);

}  // namespace db
