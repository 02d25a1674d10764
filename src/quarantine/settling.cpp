#include "base/logging.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"

namespace quarantine {

namespace {

/// Whether the file stands in its place still. Ends its removal if that was cut off.
Result<bool> never_left(std::string_view id, const QuarantinedFile& file, QuarantineVault& vault) {
  const auto source = SourceFile::hold(file.path);
  if (!source.ok()) return false;
  const std::filesystem::path meanwhile = source->path_while_taken(id);
  vault.note_restored(meanwhile);
  const Result<> finished = source->finish_removal(id, file);
  vault.forget_restored(meanwhile);
  TRY(finished);
  return stands_at(source->place(), file);
}

/// Was the file sealed, and did it leave its place? Otherwise it stays there, as if nobody had touched it.
Result<> settle_taking(const db::QuarantineItem& item, db::Database& store, QuarantineVault& vault) {
  if (TRY(vault.holds(item.id))) {
    const auto file = vault.describe(item.id);
    const bool is_in_its_place = file.ok() && TRY(never_left(item.id, *file, vault));
    if (!is_in_its_place) return store.finish_quarantine(item.id, item.quarantined_at);
    TRY(vault.delete_file(item.id));
  }
  const bool other_was_faster = store.has_taken(item.original_path, item.quarantined_at);
  return other_was_faster ? store.forget_quarantine(item.id) : store.take_back_quarantine(item.id);
}

void tell(const Result<>& settled, const std::string& path) {
  if (!settled.ok())
    logging::error("Not settled since the last run: {}: {}", logging::Path{path}, settled.error().display());
}

}  // namespace

Result<Tasks::Task> settle_interrupted(std::shared_ptr<db::Database> store,
                                       std::shared_ptr<QuarantineVault> vault) {
  // Read now: what is under way later is in good hands.
  auto taking = TRY(store->quarantine_items_under_way("taking"));
  auto deleting = TRY(store->quarantine_items_under_way("deleting"));
  auto restored = TRY(store->restored_quarantine_ids());
  return Tasks::Task([=] {
    vault->tidy();
    for (const auto& item : taking) tell(settle_taking(item, *store, *vault), item.original_path);
    for (const auto& item : deleting) tell(delete_item(item.id, *store, *vault), item.original_path);
    for (const std::string& id : restored) go_on_restoring(id, *store, *vault);
  });
}

}  // namespace quarantine
