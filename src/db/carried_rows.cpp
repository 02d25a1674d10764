#include "db/carried_rows.h"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <span>

#include "base/logging.h"
#include "db/stored_rows.h"

namespace db {

namespace {

/// What scans know of files. Whatever is lost of it is found out again.
constexpr std::string_view kCache = "file_hash_cache";

struct Column {
  std::string name;
  bool is_number = false;
  bool may_be_empty = false;
  bool has_default = false;
  /// It is the row's own number, and empty in the file.
  bool is_row_number = false;
};

struct Table {
  std::string name;
  std::vector<Column> columns;
};

/// A row, by the place where it can be read again.
struct Place {
  std::size_t table = 0;
  int64_t number = 0;
  uint32_t page = 0;
  std::size_t on_page = 0;
  auto operator<=>(const Place&) const = default;
};

Result<std::vector<Table>> tables_of(Sqlite& store) {
  std::vector<Table> tables =
      TRY(store.list("SELECT name FROM sqlite_schema WHERE type = 'table'", [](const Row& row) {
        return std::optional(Table{*row.text(0), {}});
      }));
  for (Table& table : tables) {
    table.columns = TRY(store.list(
        "SELECT name, type, \"notnull\", dflt_value IS NOT NULL, pk FROM pragma_table_info(?1)",
        [](const Row& row) {
          const bool is_number = row.text(1) == "INTEGER";
          return std::optional(Column{.name = *row.text(0),
                                      .is_number = is_number,
                                      .may_be_empty = row.integer(2) == 0 && row.integer(4) == 0,
                                      .has_default = row.integer(3) == 1,
                                      .is_row_number = is_number && row.integer(4) == 1});
        },
        table.name));
  }
  return tables;
}

/// How far the row is from one that the table holds as a rule; nothing when it can't be the table's.
std::optional<int> distance(const StoredRow& row, const Table& table) {
  if (row.values.empty() || row.values.size() > table.columns.size()) return std::nullopt;
  int distance = 0;
  for (std::size_t i = 0; i < table.columns.size(); ++i) {
    const Column& column = table.columns[i];
    const bool is_missing = i >= row.values.size();  // the column was added later
    const bool is_empty = is_missing || std::holds_alternative<std::nullptr_t>(row.values[i]);
    if (column.is_row_number) {
      if (!is_empty) return std::nullopt;
    } else if (!is_empty) {
      if (std::holds_alternative<int64_t>(row.values[i]) != column.is_number) return std::nullopt;
    } else {
      if (!column.may_be_empty && !(is_missing && column.has_default)) return std::nullopt;
      if (is_missing || column.has_default) ++distance;
    }
  }
  return distance;
}

/// Pages don't tell whose they are, but no two of our tables have rows of the same form.
std::optional<std::size_t> table_of(const StoredRow& row, const std::vector<Table>& tables) {
  std::optional<std::size_t> nearest;
  int least = 0;
  for (std::size_t i = 0; i < tables.size(); ++i) {
    const auto found = distance(row, tables[i]);
    if (!found || (nearest && *found >= least)) continue;
    nearest = i;
    least = *found;
  }
  return nearest;
}

/// For rows with this many values. The later row of a key stays; a number of its own may be refused.
std::string insertion(const Table& table, std::size_t count) {
  const bool has_number = table.columns.front().is_row_number;
  std::string names = "rowid", values = "?1";
  for (std::size_t i = has_number ? 1 : 0; i < count; ++i) {
    names += fmt::format(", \"{}\"", table.columns[i].name);
    values += ", ?";
  }
  return fmt::format("INSERT OR {} INTO {} ({}) VALUES ({})", has_number ? "IGNORE" : "REPLACE", table.name,
                     names, values);
}

std::vector<Place> find_rows(const StoredPages& damaged, const std::vector<Table>& tables) {
  std::vector<Place> found;
  Rest rest = rest_of(damaged);
  for (const uint32_t page : damaged.numbers()) {
    read_rows(damaged, page, rest, [&](std::size_t place, const StoredRow& row) {
      if (const auto table = table_of(row, tables)) found.push_back({*table, row.number, page, place});
    });
  }
  std::ranges::sort(found);
  return found;
}

/// In the order of before, which tells what is newer, but with numbers that leave no gap: a damaged one could
/// be the highest that there is.
Result<> carry(std::span<const Place> rows, const Table& table, const StoredPages& damaged, Sqlite& into) {
  std::optional<Sqlite::RepeatedChange> insert;
  std::size_t count = 0;
  int64_t number = 0;
  Rest rest = rest_of(damaged);
  for (const Place& place : rows) {
    auto row = row_at(damaged, place.page, place.on_page, rest);
    if (!row || !distance(*row, table)) continue;  // a failing disk gave it once and not again
    std::vector<AnyValue> values = std::move(row->values);
    if (!insert || values.size() != count) {
      count = values.size();
      insert = TRY(into.prepare_change(insertion(table, count)));
    }
    if (table.columns.front().is_row_number) values.front() = place.number;
    else values.insert(values.begin(), ++number);
    TRY(insert->run(values));
  }
  return {};
}

}  // namespace

Result<> carry_rows(const StoredPages& damaged, Sqlite& into) {
  const std::vector<Table> tables = TRY(tables_of(into));
  const std::vector<Place> rows = find_rows(damaged, tables);
  const auto carry_of = [&](std::size_t table) {
    const auto [first, last] = std::ranges::equal_range(rows, table, {}, &Place::table);
    return carry({first, last}, tables[table], damaged, into);
  };
  std::optional<std::size_t> cache;
  TRY(into.in_transaction([&]() -> Result<> {
    for (std::size_t table = 0; table < tables.size(); ++table) {
      if (tables[table].name == kCache) cache = table;
      else TRY(carry_of(table));
    }
    return {};
  }));
  if (!cache) return {};
  const Result<> kept = into.in_transaction([&] { return carry_of(*cache); });
  if (!kept.ok()) logging::warn("The file hash cache begins anew: {}", kept.error().message);
  return {};
}

}  // namespace db
