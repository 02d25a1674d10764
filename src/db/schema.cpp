/*
 * Brings a store to the present shape, and can run on a new, an old or a half-prepared file alike,
 * as each step skips what is there. make_tables goes from the base tables to the added columns,
 * then to the usage tables, and last to the indexes. run_migrations calls it up to twice, the
 * second time with the journal in memory, and goes on to the cleaning up only once the tables are
 * there.
 */
#include "db/schema.h"

#include "base/logging.h"
#include "db/database.h"

namespace db {

namespace {

/// The file stores no version: each start looks what is missing and adds it, a column always behind the
/// others.
constexpr const char* kTables = R"(
CREATE TABLE IF NOT EXISTS scan_history (
  id TEXT PRIMARY KEY,
  scan_type TEXT NOT NULL,
  started_at TEXT NOT NULL,
  completed_at TEXT,
  files_scanned INTEGER DEFAULT 0,
  threats_found INTEGER DEFAULT 0,
  duration_secs INTEGER DEFAULT 0,
  status TEXT DEFAULT 'completed'
);
CREATE TABLE IF NOT EXISTS quarantine_items (
  id TEXT PRIMARY KEY,
  file_name TEXT NOT NULL,
  original_path TEXT NOT NULL,
  threat_name TEXT NOT NULL,
  severity TEXT NOT NULL,
  quarantined_at TEXT NOT NULL,
  size INTEGER DEFAULT 0,
  status TEXT DEFAULT 'quarantined'
);
CREATE TABLE IF NOT EXISTS threat_log (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  path TEXT NOT NULL,
  severity TEXT NOT NULL,
  threat_type TEXT NOT NULL,
  detected_at TEXT NOT NULL,
  scan_id TEXT,
  action_taken TEXT DEFAULT 'quarantined'
);
CREATE TABLE IF NOT EXISTS settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS app_stats (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  threats_blocked INTEGER DEFAULT 0,
  malware_detected INTEGER DEFAULT 0,
  scans_completed INTEGER DEFAULT 0,
  files_monitored INTEGER DEFAULT 0
);
INSERT OR IGNORE INTO app_stats (id, threats_blocked, malware_detected, scans_completed, files_monitored)
  VALUES (1, 0, 0, 0, 0);
CREATE TABLE IF NOT EXISTS file_hash_cache (
  path TEXT PRIMARY KEY,
  hash TEXT NOT NULL,
  modified_at INTEGER NOT NULL,
  size INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS exclusions (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  path TEXT NOT NULL,
  sha256 TEXT,
  added_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS update_history (
  id TEXT PRIMARY KEY,
  update_type TEXT NOT NULL,
  version TEXT NOT NULL,
  description TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'completed',
  applied_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS activity_log (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  status TEXT NOT NULL,
  done INTEGER NOT NULL DEFAULT 0,
  message TEXT NOT NULL,
  at TEXT NOT NULL
);
)";

// Two of these name sha256 and of_others, which kTables lacks, so they can only be made after the
// columns were added. An index with WHERE holds just the matching rows, and SQLite uses it only
// for a query whose own condition implies that one. A query for reports should therefore repeat
// the COALESCE expression as it stands.
constexpr const char* kIndexes = R"(
CREATE INDEX IF NOT EXISTS threat_log_contents ON threat_log (sha256) WHERE action_taken = 'reported';
CREATE INDEX IF NOT EXISTS threat_log_detected_at ON threat_log (detected_at);
CREATE INDEX IF NOT EXISTS threat_log_path ON threat_log (path, detected_at);
CREATE INDEX IF NOT EXISTS threat_log_alerts ON threat_log (detected_at) WHERE action_taken = 'alerted';
CREATE INDEX IF NOT EXISTS threat_log_reports ON threat_log (of_others)
  WHERE COALESCE(action_taken, 'reported') = 'reported';
)";

// IF NOT EXISTS leaves a table that is already there untouched. A column written into this text
// later would reach new files only; for existing ones it must go into the list in make_tables.
constexpr const char* kUsageTables = R"(
CREATE TABLE IF NOT EXISTS usage_hour (
  hour INTEGER PRIMARY KEY,
  in_use_ms INTEGER NOT NULL DEFAULT 0,
  idle_ms INTEGER NOT NULL DEFAULT 0,
  screen_off_ms INTEGER NOT NULL DEFAULT 0,
  locked_ms INTEGER NOT NULL DEFAULT 0,
  away_ms INTEGER NOT NULL DEFAULT 0,
  asleep_ms INTEGER NOT NULL DEFAULT 0,
  not_running_ms INTEGER NOT NULL DEFAULT 0,
  first_use INTEGER,
  last_use INTEGER
);
CREATE TABLE IF NOT EXISTS usage_day (
  day TEXT PRIMARY KEY,
  in_use_ms INTEGER NOT NULL DEFAULT 0,
  idle_ms INTEGER NOT NULL DEFAULT 0,
  screen_off_ms INTEGER NOT NULL DEFAULT 0,
  locked_ms INTEGER NOT NULL DEFAULT 0,
  away_ms INTEGER NOT NULL DEFAULT 0,
  asleep_ms INTEGER NOT NULL DEFAULT 0,
  not_running_ms INTEGER NOT NULL DEFAULT 0,
  first_use INTEGER,
  last_use INTEGER
);
CREATE TABLE IF NOT EXISTS usage_app_day (
  day TEXT NOT NULL,
  app TEXT NOT NULL,
  front_ms INTEGER NOT NULL DEFAULT 0,
  in_use_ms INTEGER NOT NULL DEFAULT 0,
  cpu_ms INTEGER NOT NULL DEFAULT 0,
  cpu_bg_ms INTEGER NOT NULL DEFAULT 0,
  mem_sum INTEGER NOT NULL DEFAULT 0,
  mem_samples INTEGER NOT NULL DEFAULT 0,
  mem_peak INTEGER NOT NULL DEFAULT 0,
  read_bytes INTEGER NOT NULL DEFAULT 0,
  written_bytes INTEGER NOT NULL DEFAULT 0,
  net_down INTEGER NOT NULL DEFAULT 0,
  net_up INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (day, app)
);
CREATE TABLE IF NOT EXISTS usage_apps (
  app TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  name TEXT NOT NULL DEFAULT '',
  path TEXT,
  service TEXT,
  last_front INTEGER
);
)";

// SQLite adds a NOT NULL column to a table only with a default that isn't NULL, as the rows
// already there need a value. That is why such declarations below end in DEFAULT 0.
struct AddedColumn {
  std::string table;
  std::string column;
  std::string declaration;
};

/// Table and column names are the fixed ones below, never outside input.
Result<> ensure_column(Sqlite& writer, const AddedColumn& added) {
  bool exists = false;
  // table_info gives one row for each column, with its name at index 1. For a table that doesn't
  // exist it gives none, and the ALTER TABLE below would fail, so the table must be made first.
  TRY(writer.query("PRAGMA table_info(" + added.table + ")",
                   [&](const Row& row) { exists = exists || row.text(1) == added.column; }));
  if (exists) return {};
  // SQL parameters can stand only for values, not for names or declarations, so the statement is
  // put together as text.
  TRY(writer.change("ALTER TABLE " + added.table + " ADD COLUMN " + added.column + " " + added.declaration));
  logging::info("Added column {}.{}", added.table, added.column);
  return {};
}

}  // namespace

Result<> make_tables(Sqlite& writer) {
  // Also puts in the one row of app_stats. Its id must be 1, so on a later start OR IGNORE skips
  // the insert and the counts stay as they are.
  TRY(writer.run(kTables));
  // Each column is checked by itself, so a run that broke off after some of them goes on with the
  // rest next time. New columns for existing tables belong in this list.
  for (const AddedColumn& added : std::initializer_list<AddedColumn>{
           {"file_hash_cache", "md5", "TEXT"},
           {"file_hash_cache", "changed_at", "INTEGER"},
           {"quarantine_items", "under_way", "TEXT"},
           {"threat_log", "source", "TEXT"},
           {"threat_log", "sha256", "TEXT"},
           {"threat_log", "of_others", "INTEGER NOT NULL DEFAULT 0"},
           {"scan_history", "not_checked", "INTEGER NOT NULL DEFAULT 0"},
           {"scan_history", "unchanged", "INTEGER NOT NULL DEFAULT 0"},
           {"scan_history", "skipped_folders", "INTEGER NOT NULL DEFAULT 0"},
       }) {
    TRY(ensure_column(writer, added));
  }
  TRY(writer.run(kUsageTables));
  // Held rather than passed on, so a failure here leaves the store usable. The next start tries
  // again, as the missing index is still missing.
  const Result<> indexed = writer.run(kIndexes);
  // They only make it quicker, and a full disk may have no room for them.
  if (!indexed.ok()) logging::warn("The store lacks an index: {}", indexed.error().display());
  return {};
}

Result<> Database::run_migrations(Sqlite& writer) {
  // Any failure leads to the second attempt, not only a full disk, since the error isn't looked
  // at. What the first attempt finished is skipped in the second.
  if (!make_tables(writer).ok()) {
    // A full disk has no room for a log of changes. A new column needs none in the file itself.
    TRY(writer.run("PRAGMA journal_mode=MEMORY"));
    // Kept until the journal is back to WAL. With TRY right here, a second failure would leave the
    // connection in MEMORY mode.
    const Result<> made = make_tables(writer);
    TRY(writer.run("PRAGMA journal_mode=WAL"));
    // Reports the second attempt's failure, and so keeps the cleaning up from running on
    // incomplete tables.
    TRY(made);
  }
  return clean_up_after_earlier_versions(writer);
}

}  // namespace db
