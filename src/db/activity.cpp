#include "db/activity.h"

#include <algorithm>

#include "base/ids.h"
#include "base/text.h"
#include "base/times.h"
#include "db/database.h"

namespace db {

namespace {
constexpr uint32_t kMostEntries = 200;
}

bool is_activity_type(std::string_view threat_type) {
  return text::same_ignoring_case(threat_type, "suspicious process") ||
         text::same_ignoring_case(threat_type, "ransomware");
}

Result<> Database::record_activity(std::string_view kind, std::string_view status, bool done,
                                   std::string_view message) {
  const auto writer = TRY(conn());
  TRY(writer->change(
      "INSERT INTO activity_log (id, kind, status, done, message, at) VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      ids::uuid(), kind, status, int64_t{done}, message, times::rfc3339(times::now())));
  TRY(writer->change(
      "DELETE FROM activity_log WHERE id NOT IN (SELECT id FROM activity_log ORDER BY at DESC, rowid DESC "
      "LIMIT ?1)",
      int64_t{kMostEntries}));
  return {};
}

Result<std::vector<ActivityEntry>> Database::activity_log(uint32_t limit) {
  std::vector<ActivityEntry> entries;
  TRY(TRY(conn())->query(
      "SELECT id, kind, status, done, message, at FROM activity_log ORDER BY at DESC, rowid DESC LIMIT ?1",
      [&](const Row& row) {
        const auto id = row.text(0), kind = row.text(1), status = row.text(2), message = row.text(4),
                   at = row.text(5);
        const auto done = row.integer(3);
        if (!id || !kind || !status || !done || !message || !at) return;
        entries.push_back({*id, *kind, *status, *done != 0, *message, *at});
      },
      int64_t{std::min(limit, kMostEntries)}));
  return entries;
}

}  // namespace db
