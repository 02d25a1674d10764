/*
 * Stores file digests by path, together with the times and size that belong to them, and reads,
 * counts, trims and rebuilds that table. Row numbers serve both as the age of an entry and as the
 * position when walking through the paths in portions, so writes have to keep giving replaced rows
 * a new number.
 */
#include "db/file_hash_cache.h"

#include "db/database.h"

namespace db {

// Hands over one row at a time while the query runs, so no list of the whole table is built here.
// Rows without a path, hash, modification time or size are skipped; a missing md5 or change time
// is passed on as missing.
Result<> Database::get_all_cache_entries(
    const std::function<void(std::string path, const CacheEntry&)>& take) {
  return read()->query(
      "SELECT path, hash, modified_at, size, md5, changed_at FROM file_hash_cache", [&](const Row& row) {
        auto texts = row.texts<2>();
        const auto modified_at = row.integer(2), size = row.integer(3);
        if (!texts || !modified_at || !size) return;
        auto& [path, hash] = *texts;
        take(std::move(path),
             {std::move(hash), row.text(4), *modified_at, static_cast<uint64_t>(*size), row.integer(5)});
      });
}

Result<> Database::upsert_cache_entries(const std::vector<std::pair<std::string, CacheEntry>>& entries) {
  const auto writer = TRY(conn());
  // One transaction and one prepared statement serve all entries; the first error ends the loop
  // and becomes the result.
  return writer->in_transaction([&]() -> Result<> {
    // Replacing gives the row a new number, so the numbers tell which rows were written longest ago.
    auto upsert = TRY(writer->prepare_change(
        "INSERT OR REPLACE INTO file_hash_cache (path, hash, md5, modified_at, size, changed_at) "
        "VALUES (?1, ?2, ?3, ?4, ?5, ?6)"));
    for (const auto& [path, entry] : entries) {
      TRY(upsert.run(path, entry.hash, entry.md5, entry.modified_at, entry.size, entry.changed_at));
    }
    return {};
  });
}

Result<uint64_t> Database::delete_cache_entries(const std::vector<std::string>& paths) {
  uint64_t deleted = 0;
  const auto writer = TRY(conn());
  TRY(writer->in_transaction([&]() -> Result<> {
    auto remove = TRY(writer->prepare_change("DELETE FROM file_hash_cache WHERE path = ?1"));
    // Each run gives the number of rows it removed, so a path that isn't in the table adds 0.
    for (const std::string& path : paths) deleted += static_cast<uint64_t>(TRY(remove.run(path)));
    return {};
  }));
  return deleted;
}

Result<uint64_t> Database::cache_count() {
  int64_t count = 0;
  TRY(read()->query("SELECT COUNT(*) FROM file_hash_cache",
                    [&](const Row& row) { count = row.integer(0).value_or(0); }));
  return static_cast<uint64_t>(count);
}

// Walks the table in portions: the caller passes the last row number it got. With rows 3, 7 and 9
// and a limit of 2, starting after 0 gives 3 and 7, and starting after 7 gives 9. Gaps between the
// numbers do no harm.
Result<std::vector<std::pair<int64_t, std::string>>> Database::cache_paths_after(int64_t row, int64_t limit) {
  return read()->list(
      "SELECT rowid, path FROM file_hash_cache WHERE rowid > ?1 ORDER BY rowid LIMIT ?2",
      [](const Row& found) -> std::optional<std::pair<int64_t, std::string>> {
        auto path = found.text(1);
        if (!path) return std::nullopt;
        return std::pair(found.integer(0).value_or(0), std::move(*path));
      },
      row, limit);
}

// Oldest means written longest ago, by row number, and says nothing about the age of the files
// themselves.
Result<std::vector<std::string>> Database::oldest_cache_paths(int64_t limit) {
  return read()->list(
      "SELECT path FROM file_hash_cache ORDER BY rowid LIMIT ?1", [](const Row& row) { return row.text(0); },
      limit);
}

Result<> Database::make_file_cache_anew() {
  const auto writer = TRY(conn());
  // Neither DELETE nor DROP gets past a damaged page, but a table that the schema doesn't name is not copied.
  const Result<> removed =
      writer->run("PRAGMA writable_schema=ON; DELETE FROM sqlite_schema WHERE tbl_name='file_hash_cache';");
  // The reset also makes SQLite read the schema again, so the migrations that follow no longer see
  // the removed table. The result of the removal is looked at only afterwards, so that a failure
  // can't leave the schema writable.
  TRY(writer->run("PRAGMA writable_schema=RESET;"));  // also when there was no room for the change
  TRY(removed);
  TRY(run_migrations(*writer));
  // Comes last because it copies only what the schema names by then, which leaves the old table's
  // pages behind. SQLite refuses it inside a transaction.
  return writer->run("VACUUM;");
}

Result<> Database::clear_file_cache() {
  TRY(TRY(conn())->change("DELETE FROM file_hash_cache"));
  return {};
}

}  // namespace db
