#include <algorithm>

#include "db/database.h"

namespace db {

Result<types::AppStats> Database::get_app_stats() {
  std::optional<types::AppStats> stats;
  const auto count = [](const Row& row, int column) {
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

}  // namespace db
