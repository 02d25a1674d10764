#pragma once

#include "db/sqlite.h"

namespace db {

/// Adds every table, column and index that the file doesn't have yet.
Result<> make_tables(Sqlite& writer);

}  // namespace db
