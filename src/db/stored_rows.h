#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "db/sqlite.h"
#include "db/stored_pages.h"

namespace db {

/// A row as it lies in the file. What is neither a text nor a whole number reads as nothing.
struct StoredRow {
  int64_t number = 0;
  std::vector<AnyValue> values;
};

/// How many bytes may still be read outside the rows' own pages. No two rows share any, so little more than
/// the whole store is enough; in a file made for it, all rows could go on in the same pages, in a circle.
using Rest = uint64_t;
Rest rest_of(const StoredPages& pages);

/// Hands over each row on this page that can be read, of whatever table, with its place there; none on a page
/// that holds something else. What was deleted is not among them: SQLite wipes it from the file
/// (`secure_delete`).
void read_rows(const StoredPages& pages, uint32_t page, Rest& rest,
               const std::function<void(std::size_t place, const StoredRow& row)>& found);
/// One of them again.
std::optional<StoredRow> row_at(const StoredPages& pages, uint32_t page, std::size_t place, Rest& rest);

}  // namespace db
