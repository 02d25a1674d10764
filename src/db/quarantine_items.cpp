/*
 * Moves a file's row in quarantine_items through its stay, and keeps the threat_log row of the
 * same id in step. An item is inserted with under_way 'taking' before finish_quarantine clears
 * that mark; later it is restored, or marked 'deleting' and then deleted. Changes that touch both
 * tables run in one transaction, so that neither tells a different story from the other. The
 * lookups at the end tell whether a path that is no longer found was taken here.
 */
#include "db/quarantine_items.h"

#include <algorithm>
#include <fmt/format.h>

#include "db/database.h"
#include "db/findings.h"

namespace db {

namespace {

// The order matters: read_item takes the first six as texts and the seventh, at index 6, as the
// size.
constexpr std::string_view kColumns =
    "id, file_name, original_path, threat_name, severity, quarantined_at, size";

/// Of the item whose file has this name while it is taken; no item's when there is none.
std::string_view id_while_taken(std::string_view path) {
  // A path without a slash works too: npos + 1 wraps to 0, so the whole path is the name.
  const std::string_view name = path.substr(path.find_last_of('/') + 1);
  // For "/home/.42.exe" the second dot is at 3, so two characters from index 1 give "42". Without
  // a second dot the count is huge and substr takes the rest. An id must hold no dot itself, or it
  // would be cut here.
  return name.starts_with('.') ? name.substr(1, name.find('.', 1) - 1) : "";
}

std::optional<QuarantineItem> read_item(const Row& row) {
  auto texts = row.texts<6>();
  if (!texts) return std::nullopt;
  auto& [id, file_name, original_path, threat_name, severity, quarantined_at] = *texts;
  // Clamped before the cast below, where -1 would become an enormous unsigned size.
  const int64_t size = std::max<int64_t>(0, row.integer(6).value_or(0));
  return QuarantineItem{
      std::move(id),       std::move(file_name),      std::move(original_path),   std::move(threat_name),
      std::move(severity), std::move(quarantined_at), static_cast<uint64_t>(size)};
}

}  // namespace

std::string name_while_taken(std::string_view id, const std::string& name) {
  constexpr std::size_t kLongestExtension = 128;  // in bytes; every usual disk has room for both
  const std::string extension = std::filesystem::path(name).extension();
  // "photo.jpg" with id 42 becomes ".42.jpg". An extension of 129 bytes is dropped whole, not
  // shortened. The leading dot and the id right behind it are what id_while_taken looks for.
  return fmt::format(".{}{}", id, extension.size() <= kLongestExtension ? extension : "");
}

Result<std::vector<QuarantineItem>> Database::get_quarantine_items() {
  return read()->list(fmt::format("SELECT {} FROM quarantine_items WHERE status = 'quarantined' "
                                  "ORDER BY quarantined_at DESC, rowid DESC",
                                  kColumns),
                      read_item);
}

Result<std::vector<QuarantineItem>> Database::quarantine_items_under_way(std::string_view what) {
  return read()->list(fmt::format("SELECT {} FROM quarantine_items WHERE under_way = ?1", kColumns),
                      read_item, what);
}

// An id that is already there is replaced, so the item starts again as 'quarantined' and 'taking',
// whatever its row said before.
Result<> Database::insert_quarantine_item(const QuarantineItem& item) {
  TRY(TRY(conn())->change(
      "INSERT OR REPLACE INTO quarantine_items (id, file_name, original_path, threat_name, severity, "
      "quarantined_at, size, status, under_way) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, 'quarantined', "
      "'taking')",
      item.id, item.file_name, item.original_path, item.threat_name, item.severity, item.quarantined_at,
      item.size));
  return {};
}

// NULLIF clears only 'taking', so a 'deleting' mark survives. The threat_log row moves behind the
// newest by its rowid; NULL or 'reported' becomes 'quarantined' there, while another action, such
// as 'restored', stays.
Result<> Database::finish_quarantine(std::string_view id, std::string_view at) {
  const auto writer = TRY(conn());
  return writer->in_transaction([&]() -> Result<> {
    TRY(writer->change(
        "UPDATE quarantine_items SET quarantined_at = ?2, under_way = NULLIF(under_way, 'taking') "
        "WHERE id = ?1",
        id, at));
    // Another finder may have reported the file meanwhile, also in this row, and the last row tells what
    // became of it.
    TRY(writer->change(
        "UPDATE threat_log SET rowid = (SELECT MAX(rowid) + 1 FROM threat_log), action_taken = "
        "IIF(COALESCE(action_taken, 'reported') = 'reported', 'quarantined', action_taken) "
        "WHERE id = ?1",
        id));
    return {};
  });
}

// Also clears any mark in under_way. False means that no row has this id.
Result<bool> Database::restore_quarantine_item(std::string_view id) {
  return TRY(TRY(conn())->change(
             "UPDATE quarantine_items SET status = 'restored', under_way = NULL WHERE id = ?1", id)) > 0;
}

Result<> Database::begin_quarantine_deletion(std::string_view id) {
  TRY(TRY(conn())->change("UPDATE quarantine_items SET under_way = 'deleting' WHERE id = ?1", id));
  return {};
}

Result<bool> Database::delete_quarantine_item(std::string_view id) {
  // IS NOT also holds for NULL, so a row without a mark can be deleted; with <> it would be passed
  // over. A row still marked 'taking' stays, and the result is false.
  return TRY(TRY(conn())->change("DELETE FROM quarantine_items WHERE id = ?1 AND under_way IS NOT 'taking'",
                                 id)) > 0;
}

Result<std::vector<QuarantineItem>> Database::restored_quarantine_items() {
  return read()->list(fmt::format("SELECT {} FROM quarantine_items WHERE status = 'restored'", kColumns),
                      read_item);
}

// Undoes restore_quarantine_item. The log changes only where it still says 'restored', so a later
// action isn't overwritten.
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

// Differs from forget_quarantine in what is left: here the threat stays in the log as 'reported',
// there its log row goes as well.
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

bool Database::has_taken(const std::string& path, std::string_view found_at) {
  // The path itself is looked at only when the table lists it, and the answer is true only if that
  // look fails.
  const bool was_taken = took_from(*read(), path, found_at);
  return was_taken && !look_at_found(path).ok();
}

// A failed query counts as not taken. Items still marked 'taking' or 'deleting' don't count. Times
// are compared as texts, so both must be written in the same format to sort correctly.
bool Database::took_from(Sqlite& connection, std::string_view path, std::string_view since) {
  bool is_listed = false;
  const Result<> asked = connection.query(
      "SELECT 1 FROM quarantine_items WHERE (original_path = ?1 OR id = ?3) AND under_way IS NULL "
      "AND quarantined_at >= ?2 LIMIT 1",
      [&](const Row&) { is_listed = true; }, path, since, id_while_taken(path));
  return asked.ok() && is_listed;
}

}  // namespace db
