/*
 * Adds rows to the table update_history and lists them, newest first.
 */
#include "db/update_history.h"

#include "base/ids.h"
#include "base/times.h"
#include "db/database.h"

namespace db {

namespace {

std::optional<UpdateHistoryEntry> read_update(const Row& row) {
  // The order here has to match the SELECT in get_update_history. All six are texts, so the
  // compiler wouldn't notice two that changed places.
  auto texts = row.texts<6>();
  if (!texts) return std::nullopt;
  auto& [id, update_type, version, description, status, applied_at] = *texts;
  return UpdateHistoryEntry{std::move(id),          std::move(update_type), std::move(version),
                            std::move(description), std::move(status),      std::move(applied_at)};
}

}  // namespace

Result<> Database::insert_update_history(std::string_view update_type, std::string_view version,
                                         std::string_view description, std::string_view status) {
  TRY(TRY(conn())->change(
      "INSERT INTO update_history (id, update_type, version, description, status, applied_at) "
      "VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      ids::uuid(), update_type, version, description, status, times::rfc3339(times::now())));
  return {};
}

Result<std::vector<UpdateHistoryEntry>> Database::get_update_history(uint32_t limit) {
  // Rows with the same applied_at are told apart by rowid, so the one inserted later comes first.
  // The time is compared as text.
  return read()->list(
      "SELECT id, update_type, version, description, status, applied_at FROM update_history "
      "ORDER BY applied_at DESC, rowid DESC LIMIT ?1",
      read_update, int64_t{limit});
}

}  // namespace db
