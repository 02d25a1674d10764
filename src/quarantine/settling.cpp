#include <algorithm>

#include "base/logging.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"

namespace quarantine {

namespace {

/// The file is neither in the vault nor in its place. When another finder of it was faster it is in
/// quarantine under that one's id; otherwise it stays listed, for the person to see what was lost.
void settle_lost(const db::QuarantineItem& item, db::Database& store,
                 const quarantine::QuarantineVault& vault) {
  const auto items = store.get_quarantine_items();
  const bool is_held = items.ok() && std::ranges::any_of(*items, [&](const db::QuarantineItem& other) {
                         return other.original_path == item.original_path && vault.has_file(other.id);
                       });
  if (is_held) store.forget_quarantine(item.id).ignore();
}

/// The store listed the file, but it never left its place.
void settle_quarantine(const db::QuarantineItem& item, db::Database& store,
                       quarantine::QuarantineVault& vault) {
  if (vault.has_file(item.id)) {
    const auto file = vault.describe(item.id);
    if (!file.ok() || !where_it_stands(*file) || !vault.delete_file(item.id).ok()) return;
  } else if (!files::facts(item.original_path, files::Links::Refuse).ok()) {
    return settle_lost(item, store, vault);
  }
  const Result<> undone = store.take_back_quarantine(item.id);
  if (undone.ok()) logging::info("Never reached the quarantine: {}", item.original_path);
  else logging::error("The quarantine lists a file in its place: {}", undone.error().display());
}

void settle_restore(const std::string& id, db::Database& store, quarantine::QuarantineVault& vault) {
  if (!vault.has_file(id)) return;
  const auto file = vault.describe(id);
  const auto place = file.ok() ? where_it_stands(*file) : std::nullopt;
  if (place) {
    files::remove(unfinished_name(*place, id)).ignore();
    return vault.finish_restore(id, *place);
  }
  const Result<> restored = restore_item(id, store, vault);
  if (!restored.ok()) logging::error("Could not go on restoring a file: {}", restored.error().display());
}

}  // namespace

Result<Tasks::Task> settle_interrupted(std::shared_ptr<db::Database> store,
                                       std::shared_ptr<quarantine::QuarantineVault> vault) {
  // Read now: what is listed later is in good hands.
  auto listed = TRY(store->get_quarantine_items());
  auto restored = TRY(store->restored_quarantine_ids());
  return Tasks::Task([store, vault, listed = std::move(listed), restored = std::move(restored)] {
    vault->tidy();
    for (const db::QuarantineItem& item : listed) settle_quarantine(item, *store, *vault);
    for (const std::string& id : restored) settle_restore(id, *store, *vault);
  });
}

}  // namespace quarantine
