/*
 * Keeps a short log in one table: each new entry pushes out the oldest beyond the limit, and
 * reading gives the newest first.
 */
#include "db/activity.h"

#include <algorithm>

#include "base/ids.h"
#include "base/text.h"
#include "base/times.h"
#include "db/database.h"

namespace db {

namespace {

constexpr uint32_t kMostEntries = 200;

// The query must select the five texts first and done last, at index 5; a row without one of them
// gives no entry.
std::optional<ActivityEntry> read_activity(const Row& row) {
  auto texts = row.texts<5>();
  const auto done = row.integer(5);
  if (!texts || !done) return std::nullopt;
  auto& [id, kind, status, message, at] = *texts;
  return ActivityEntry{std::move(id), std::move(kind),    std::move(status),
                       *done != 0,    std::move(message), std::move(at)};
}

}  // namespace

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
  // Among entries of the same time the higher rowid counts as newer, as in activity_log(); with
  // 200 rows there, the 201st removes one.
  TRY(writer->change(
      "DELETE FROM activity_log WHERE id NOT IN (SELECT id FROM activity_log ORDER BY at DESC, rowid DESC "
      "LIMIT ?1)",
      int64_t{kMostEntries}));
  return {};
}

Result<std::vector<ActivityEntry>> Database::activity_log(uint32_t limit) {
  // A limit of 1000 gives at most 200 rows, and 0 gives none.
  return TRY(conn())->list(
      "SELECT id, kind, status, message, at, done FROM activity_log ORDER BY at DESC, rowid DESC LIMIT ?1",
      read_activity, int64_t{std::min(limit, kMostEntries)});
}

}  // namespace db
