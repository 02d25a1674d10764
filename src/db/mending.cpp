#include "db/mending.h"

#include <fmt/format.h>
#include <optional>

#include "base/files.h"
#include "base/logging.h"
#include "base/times.h"
#include "db/carried_rows.h"
#include "db/schema.h"
#include "db/stored_pages.h"

namespace db::mending {

namespace {

using std::filesystem::path;

path beside(const path& file, std::string_view ending) { return file.string() + std::string(ending); }

/// A new store that isn't whole yet, and one that only waits for its name.
path unfinished(const path& file) { return beside(file, ".unfinished"); }
path finished(const path& file) { return beside(file, ".mended"); }

/// Whether nobody has written to the store yet.
bool is_new(const path& file) {
  const Result<files::Facts> facts = files::facts(file);
  return facts.ok() ? facts->is_regular && facts->size == 0 : files::is_gone(facts.error());
}

/// Gives the damaged file, and the changes beside it, the first names that nothing has. They go in this order
/// so that after a crash the file gets the name that belongs to its changes.
Result<path> set_aside(const path& file) {
  const path log = beside(file, "-wal");
  const auto aside = [&](int number) { return beside(file, fmt::format(".damaged-{}", number)); };
  int number = 1;
  while (files::exists(aside(number)) || (files::exists(log) && files::exists(beside(aside(number), "-wal"))))
    ++number;
  if (files::exists(log)) TRY(files::rename_new(log, beside(aside(number), "-wal")));
  if (!is_new(file)) TRY(files::rename_new(file, aside(number)));
  TRY(files::remove(beside(file, "-shm")));
  return aside(number);
}

/// Gives the name that the damaged file has now.
Result<path> put_in_place(const path& file) {
  path damaged = TRY(set_aside(file));
  TRY(files::rename(finished(file), file));
  TRY(files::flush_folder(file.parent_path()));
  return damaged;
}

/// Of all tables, each read to its end without an index; nothing where one can't be.
std::optional<int64_t> count_rows(Sqlite& store) {
  const auto tables = store.list("SELECT name FROM sqlite_schema WHERE type = 'table'",
                                 [](const Row& row) { return row.text(0); });
  if (!tables.ok()) return std::nullopt;
  int64_t count = 0;
  for (const std::string& table : *tables) {
    const Result<> read =
        store.query(fmt::format("SELECT * FROM \"{}\" NOT INDEXED", table), [&](const Row&) { ++count; });
    if (!read.ok()) return std::nullopt;
  }
  return count;
}

/// Whether nothing else stands in the store's place, such as a folder.
bool may_be_store(const path& file) {
  const Result<files::Facts> facts = files::facts(file);
  return !facts.ok() || facts->is_regular;
}

/// Makes a new store of what can be read, among `rows` that SQLite could read where it could read all.
Result<> carry_over(const path& file, std::optional<int64_t> rows) {
  const path made = unfinished(file);
  TRY(files::remove(made));  // of an attempt that a crash ended
  TRY(files::create_new(made));
  bool is_all_there = false;
  {
    Sqlite store = TRY(Sqlite::open(made, std::chrono::seconds(1)));
    // Nothing needs to last before all of it is there.
    TRY(store.run("PRAGMA journal_mode=MEMORY; PRAGMA synchronous=OFF;"));
    TRY(make_tables(store));
    TRY(store.run("DELETE FROM app_stats"));
    if (may_be_store(file)) TRY(carry_rows(TRY(StoredPages::open(file)), store));
    is_all_there = rows && rows == count_rows(store);
    if (!is_all_there) {
      TRY(store.change("INSERT OR REPLACE INTO settings (key, value) VALUES (?1, ?2)",
                       std::string_view(kMended), times::rfc3339(times::now())));
    }
  }
  TRY(files::flush(TRY(files::open_regular(made))));
  TRY(files::rename(made, finished(file)));
  const path damaged = TRY(put_in_place(file));
  if (is_all_there) {
    logging::info("The store is mended: only indexes or free pages were damaged");
    files::remove(damaged).ignore();
    files::remove(beside(damaged, "-wal")).ignore();
  } else {
    logging::warn("The store is mended; the damaged one is kept as {}", damaged.string());
  }
  return {};
}

/// A failure that is no damage shows again in whatever comes next.
bool finds_damage(Sqlite& store, const char* check) {
  bool is_sound = true;
  store.query(check, [&](const Row& row) { is_sound = is_sound && row.text(0) == "ok"; }).ignore();
  return !is_sound || store.met_damage();
}

/// Nothing ever leaves the log of threats. Comparing each row of a long one with its indexes would keep
/// protection from starting for seconds.
bool has_long_history(Sqlite& store) {
  constexpr int64_t kLong = 20'000;
  int64_t newest = 0;
  store
      .query("SELECT rowid FROM threat_log ORDER BY rowid DESC LIMIT 1",
             [&](const Row& row) { newest = row.integer(0).value_or(0); })
      .ignore();  // a new store has none yet; damage shows below
  return newest > kLong;
}

bool is_damaged(Sqlite& store) {
  const char* history =
      has_long_history(store) ? "PRAGMA quick_check(threat_log)" : "PRAGMA integrity_check(threat_log)";
  // The first one looks at the free pages, too.
  return finds_damage(store, "PRAGMA integrity_check(sqlite_schema)") ||
         finds_damage(
             store,
             "SELECT integrity_check FROM sqlite_schema AS tables, pragma_integrity_check(tables.name) "
             "WHERE type = 'table' AND name NOT IN ('file_hash_cache', 'threat_log')") ||
         finds_damage(store, history);
}

/// Before SQLite opens the file: reading it here takes away the locks of this process.
bool is_trusted(const path& file) {
  if (!may_be_store(file)) return false;
  const auto pages = StoredPages::open(file);
  return !pages.ok() || pages->are_trusted();  // whoever opens it next is told why it can't be read
}

}  // namespace

Result<> go_on(const path& file) {
  if (files::exists(finished(file))) TRY(put_in_place(file));
  return {};
}

Result<Sqlite> open_mended(const path& file, std::chrono::milliseconds busy_time_out) {
  std::optional<int64_t> rows;
  if (is_trusted(file)) {
    Sqlite store = TRY(Sqlite::open(file, busy_time_out));
    if (!is_damaged(store)) return store;
    rows = count_rows(store);
  }
  logging::warn("The store is damaged");
  const Result<> mended = carry_over(file, rows);
  if (!mended.ok()) {
    logging::error("The damaged store can't be mended: {}", mended.error().message);
    files::remove(unfinished(file)).ignore();
  }
  return Sqlite::open(file, busy_time_out);
}

}  // namespace db::mending
