#include "db/quarantine_items.h"

#include <algorithm>

#include "db/database.h"

namespace db {

namespace {

std::optional<QuarantineItem> read_item(const Row& row) {
  auto texts = row.texts<6>();
  if (!texts) return std::nullopt;
  auto& [id, file_name, original_path, threat_name, severity, quarantined_at] = *texts;
  const int64_t size = std::max<int64_t>(0, row.integer(6).value_or(0));
  return QuarantineItem{
      std::move(id),       std::move(file_name),      std::move(original_path),   std::move(threat_name),
      std::move(severity), std::move(quarantined_at), static_cast<uint64_t>(size)};
}

}  // namespace

Result<std::vector<QuarantineItem>> Database::get_quarantine_items() {
  return read()->list(
      "SELECT id, file_name, original_path, threat_name, severity, quarantined_at, size "
      "FROM quarantine_items WHERE status = 'quarantined' ORDER BY quarantined_at DESC, rowid DESC",
      read_item);
}

Result<> Database::insert_quarantine_item(const QuarantineItem& item) {
  TRY(TRY(conn())->change(
      "INSERT OR REPLACE INTO quarantine_items (id, file_name, original_path, threat_name, severity, "
      "quarantined_at, size, status) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, 'quarantined')",
      item.id, item.file_name, item.original_path, item.threat_name, item.severity, item.quarantined_at,
      item.size));
  return {};
}

Result<bool> Database::restore_quarantine_item(std::string_view id) {
  return TRY(TRY(conn())->change("UPDATE quarantine_items SET status = 'restored' WHERE id = ?1", id)) > 0;
}

Result<bool> Database::delete_quarantine_item(std::string_view id) {
  return TRY(TRY(conn())->change("DELETE FROM quarantine_items WHERE id = ?1", id)) > 0;
}

Result<std::vector<std::string>> Database::restored_quarantine_ids() {
  return read()->list("SELECT id FROM quarantine_items WHERE status = 'restored'",
                      [](const Row& row) { return row.text(0); });
}

Result<> Database::return_to_quarantine(std::string_view id) {
  const auto writer = TRY(conn());
  return writer->in_transaction([&]() -> Result<> {
    TRY(writer->change("UPDATE quarantine_items SET status = 'quarantined' WHERE id = ?1", id));
    TRY(writer->change(
        "UPDATE threat_log SET action_taken = 'quarantined' WHERE id = ?1 AND action_taken = 'restored'",
        id));
    return {};
  });
}

Result<> Database::take_back_quarantine(std::string_view id) {
  const auto writer = TRY(conn());
  return writer->in_transaction([&]() -> Result<> {
    TRY(writer->change("DELETE FROM quarantine_items WHERE id = ?1 AND status = 'quarantined'", id));
    TRY(writer->change(
        "UPDATE threat_log SET action_taken = 'reported' WHERE id = ?1 AND action_taken = 'quarantined'",
        id));
    return {};
  });
}

Result<> Database::forget_quarantine(std::string_view id) {
  const auto writer = TRY(conn());
  return writer->in_transaction([&]() -> Result<> {
    TRY(writer->change("DELETE FROM quarantine_items WHERE id = ?1 AND status = 'quarantined'", id));
    TRY(writer->change("DELETE FROM threat_log WHERE id = ?1 AND action_taken = 'quarantined'", id));
    return {};
  });
}

Result<bool> Database::holds_from(std::string_view path) {
  bool holds = false;
  TRY(read()->query(
      "SELECT 1 FROM quarantine_items WHERE original_path = ?1 AND status = 'quarantined' LIMIT 1",
      [&](const Row&) { holds = true; }, path));
  return holds;
}

}  // namespace db
