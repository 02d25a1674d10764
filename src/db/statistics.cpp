/*
 * Keeps the running totals in the one row of app_stats with id 1. Additions go to the totals held
 * in memory first and are then written over the row, so the memory leads and the file follows.
 * What is shown takes its number of scans from scans_completed() where that succeeds.
 */
#include <algorithm>

#include "base/logging.h"
#include "db/database.h"
#include "state/types.h"

namespace db {

Result<types::AppStats> Database::get_app_stats() {
  std::optional<types::AppStats> stats;
  const auto count = [](const Row& row, int column) {
    // A null or a negative number counts as 0: cast as it is, -1 would become
    // 18446744073709551615.
    return static_cast<uint64_t>(std::max<int64_t>(0, row.integer(column).value_or(0)));
  };
  TRY(
      read()->query("SELECT threats_blocked, malware_detected, scans_completed, files_monitored FROM "
                    "app_stats WHERE id = 1",
                    [&](const Row& row) {
                      stats = {count(row, 0), count(row, 1), count(row, 2), count(row, 3)};
                    }));
  if (!stats) return error::database("Query returned no rows");
  return *stats;
}

void Database::add_to_stats(Locked<types::AppStats>& held, const types::AppStats& more) {
  // Held until the row is written, so that of two callers the later one can't be overwritten with
  // older totals.
  const auto stats = held.lock_anyway();
  stats->threats_blocked += more.threats_blocked;
  stats->malware_detected += more.malware_detected;
  stats->scans_completed += more.scans_completed;
  stats->files_monitored += more.files_monitored;
  const auto writer = conn();
  if (!writer.ok()) return;
  const auto stored = (*writer)->change(
      "UPDATE app_stats SET threats_blocked = ?1, malware_detected = ?2, scans_completed = ?3, "
      "files_monitored = ?4 WHERE id = 1",
      stats->threats_blocked, stats->malware_detected, stats->scans_completed, stats->files_monitored);
  stored.ignore();  // the next change stores them too
}

types::AppStats Database::shown_stats(types::AppStats stats) {
  const auto counted = scans_completed();
  if (counted.ok()) stats.scans_completed = *counted;
  else logging::warn("Could not count the scans in history: {}", counted.error().display());
  return stats;
}

}  // namespace db
