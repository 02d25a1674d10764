/*
 * Follows a scan through one row of scan_history: begin_scan inserts it as 'checking' and hands
 * out its id, and finish_scan fills in the outcome under that id. Rows still 'checking' after a
 * crash are turned to 'stopped' by close_unfinished_scans. insert_scan_as writes a scan that had
 * no beginning here. The history and the count leave out scans of type 'recheck', and
 * last_full_scan builds on that history.
 */
#include "db/scan_history.h"

#include <algorithm>

#include "base/ids.h"
#include "db/database.h"

namespace db {

namespace {

// NULL or a negative number becomes 0 here; cast directly, -1 would turn into the largest unsigned
// value.
uint64_t count(const Row& row, int column) {
  return static_cast<uint64_t>(std::max<int64_t>(0, row.integer(column).value_or(0)));
}

// The column numbers follow the SELECT in get_scan_history, so both must change together. Only
// type and start are required; a missing end becomes an empty text.
std::optional<types::ScanHistoryEntry> read_scan(const Row& row) {
  const auto scan_type = row.text(0), started_at = row.text(1);
  if (!scan_type || !started_at) return std::nullopt;
  return types::ScanHistoryEntry{.scan_type = *scan_type,
                                 .started_at = *started_at,
                                 .completed_at = row.text(2).value_or(""),
                                 .files_scanned = count(row, 3),
                                 .threats_found = static_cast<uint32_t>(count(row, 4)),
                                 .duration = count(row, 5),
                                 .not_checked = count(row, 6),
                                 .unchanged = count(row, 7),
                                 .skipped_folders = count(row, 8),
                                 .status = row.text(9).value_or("completed")};
}

Result<> insert_scan(Sqlite& writer, std::string_view id, const types::ScanResult& result,
                     std::string_view status) {
  TRY(writer.change(
      "INSERT INTO scan_history (id, scan_type, started_at, completed_at, files_scanned, threats_found, "
      "duration_secs, status, not_checked, unchanged, skipped_folders) "
      "VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11)",
      id, result.scan_type, result.started_at, result.completed_at, result.files_scanned,
      result.threats.size(), result.duration_secs, status, result.not_checked, result.unchanged,
      result.skipped_folders));
  return {};
}

}  // namespace

std::optional<times::Time> last_full_scan_of(const std::vector<types::ScanHistoryEntry>& history) {
  std::optional<times::Time> last;
  for (const types::ScanHistoryEntry& scan : history) {
    // An empty optional sorts below any time, so a scan whose end can't be parsed doesn't push out
    // an earlier one: 10:00, unreadable, 12:00 gives 12:00. The order of the history doesn't
    // matter.
    if (scan.scan_type == "full") last = std::max(last, times::parse_rfc3339(scan.completed_at));
  }
  return last;
}

Result<std::string> Database::begin_scan(std::string_view scan_type, std::string_view started_at) {
  std::string id = ids::uuid();
  // The fields not named here go into the row with their defaults, and finish_scan overwrites them
  // all.
  const types::ScanResult begun{.scan_type = std::string(scan_type), .started_at = std::string(started_at)};
  TRY(insert_scan(*TRY(conn()), id, begun, "checking"));
  return id;
}

Result<> Database::finish_scan(std::string_view id, const types::ScanResult& result,
                               std::string_view status) {
  const auto writer = TRY(conn());
  const int changed = TRY(writer->change(
      "UPDATE scan_history SET completed_at = ?2, files_scanned = ?3, threats_found = ?4, "
      "duration_secs = ?5, status = ?6, not_checked = ?7, unchanged = ?8, skipped_folders = ?9 WHERE id = ?1",
      id, result.completed_at, result.files_scanned, result.threats.size(), result.duration_secs, status,
      result.not_checked, result.unchanged, result.skipped_folders));
  // No changed row means that the one from begin_scan isn't there. The result is then inserted
  // whole under a new id, so the scan isn't missing from the history.
  return changed > 0 ? Result<>() : insert_scan(*writer, ids::uuid(), result, status);
}

Result<> Database::insert_scan_as(const types::ScanResult& result, std::string_view status) {
  return insert_scan(*TRY(conn()), ids::uuid(), result, status);
}

// Takes each 'checking' row as left behind, so it belongs before a new scan begins: a running one
// would be marked 'stopped' too, until finish_scan sets its status.
Result<uint64_t> Database::close_unfinished_scans() {
  return static_cast<uint64_t>(
      TRY(TRY(conn())->change("UPDATE scan_history SET status = 'stopped' WHERE status = 'checking'")));
}

// rowid puts the later of two scans with the same start first. Rechecks are left out before the
// limit counts, so they take no places.
Result<std::vector<types::ScanHistoryEntry>> Database::get_scan_history(uint32_t limit) {
  return read()->list(
      "SELECT scan_type, started_at, completed_at, files_scanned, threats_found, duration_secs, not_checked, "
      "unchanged, skipped_folders, status FROM scan_history WHERE scan_type <> 'recheck' "
      "ORDER BY started_at DESC, rowid DESC LIMIT ?1",
      read_scan, int64_t{limit});
}

// IS NOT also counts rows whose status is NULL. Stopped scans count as well; only those still
// 'checking' don't.
Result<uint64_t> Database::scans_completed() {
  uint64_t completed = 0;
  TRY(read()->query(
      "SELECT COUNT(*) FROM scan_history WHERE scan_type <> 'recheck' AND status IS NOT 'checking'",
      [&](const Row& row) { completed = count(row, 0); }));
  return completed;
}

std::optional<times::Time> Database::last_full_scan() {
  // A full scan with 200 or more newer entries before it isn't found, and the answer is then
  // nothing, as it is when the read fails.
  constexpr uint32_t kLookedAt = 200;
  const auto history = get_scan_history(kLookedAt);
  return history.ok() ? last_full_scan_of(*history) : std::nullopt;
}

}  // namespace db
