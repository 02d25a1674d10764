#pragma once

#include <cstdint>
#include <vector>

#include "db/sqlite.h"
#include "db/stored_pages.h"

namespace db {

/// A row as it lies in the file. What is neither a text nor a whole number reads as nothing.
struct StoredRow {
  int64_t number = 0;
  std::vector<AnyValue> values;
};

/// The rows of any table on this page that can be read; none on a page that holds something else. What was
/// deleted is not among them: SQLite wipes it from the file (`secure_delete`).
std::vector<StoredRow> rows_on(const StoredPages& pages, uint32_t page);

}  // namespace db
