#include <algorithm>

#include "base/logging.h"
#include "db/threat_log.h"
#include "platform/mounts.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"
#include "quarantine/under_way.h"
#include "state/types.h"

namespace quarantine {

namespace {

/// The first failure stands for all.
void note(Result<> settled, Result<>& all) {
  if (all.ok()) all = std::move(settled);
}

/// Whether the file stands in its place still. Ends its removal if that was cut off. Fails while nobody can
/// tell.
Result<bool> never_left(std::string_view id, const QuarantinedFile& file, QuarantineVault& vault) {
  const auto source = SourceFile::hold(file.path);
  if (!source.ok() && files::is_cut_off(source.error())) return does_not_answer();
  if (!source.ok()) return false;
  const std::filesystem::path meanwhile = source->path_while_taken(id);
  vault.note_restored(meanwhile);
  const Result<> finished = source->finish_removal(id, file);
  vault.forget_restored(meanwhile);
  TRY(finished);
  return stands_at(source->place(), file);
}

/// Was the file sealed, and did it leave its place? Otherwise it stays there, as if nobody had touched it.
/// While nobody can look there, the log says that it does, whatever the vault has.
Result<> settle_taking(const db::QuarantineItem& item, db::Database& store, QuarantineVault& vault) {
  if (TRY(vault.holds(item.id))) {
    const auto file = vault.describe(item.id);
    auto is_in_its_place = !file.ok()           ? Result<bool>(false)
                           : is_in_sight(*file) ? never_left(item.id, *file, vault)
                                                : does_not_answer();
    // Once its disk is unmounted, it looks as if the file had left.
    if (file.ok() && !is_connected(*file)) is_in_its_place = does_not_answer();
    if (!is_in_its_place.ok()) {
      TRY(store.mark_threat_reported(item.id));
      return is_in_its_place.error();
    }
    if (!*is_in_its_place) return store.finish_quarantine(item.id, item.quarantined_at);
    TRY(vault.delete_file(item.id));
  }
  const bool other_was_faster = store.has_taken(item.original_path, item.quarantined_at);
  return other_was_faster ? store.forget_quarantine(item.id) : store.take_back_quarantine(item.id);
}

/// All from one mount elsewhere or, where it has no number, from this computer. For whoever holds their lock.
/// Somebody may still hang with one from a mount that was in its place before.
Result<> settle_takings(const std::string& mount, db::Database& store, QuarantineVault& vault) {
  TRY(note_taken(store, vault));
  Result<> all;
  for (const auto& item : TRY(store.quarantine_items_under_way("taking"))) {
    if (in_hand_elsewhere.lock_anyway()->contains(item.id)) continue;
    if (platform::mount_elsewhere(item.original_path) == mount) note(settle_taking(item, store, vault), all);
  }
  return all;
}

/// For one that is gone for good. Another may be in quarantine under its id by now.
Result<> forget_deleted(const std::string& id, db::Database& store, const QuarantineVault& vault) {
  if (!vault.has_file(id)) TRY(store.delete_quarantine_item(id));
  deleted_but_listed.lock_anyway()->erase(id);
  return {};
}

/// From what the vault knows of it.
Result<> list_again(const std::string& id, const QuarantinedFile& file, db::Database& store) {
  const auto logged = TRY(store.find_detection(id));
  const FoundThreat in_log =
      logged ? FoundThreat{logged->name, logged->severity} : FoundThreat{"Unknown threat", "high"};
  const FoundThreat found = file.threat.value_or(in_log);
  const std::string at = times::rfc3339(file.sealed_at);
  TRY(store.insert_quarantine_item({.id = id,
                                    .file_name = file.path.filename(),
                                    .original_path = file.path,
                                    .threat_name = found.name,
                                    .severity = found.severity,
                                    .quarantined_at = at,
                                    .size = file.size}));
  if (!logged) {
    const types::ThreatInfo threat{.id = id,
                                   .name = found.name,
                                   .path = file.path,
                                   .severity = found.severity,
                                   .threat_type = "Malware",
                                   .detected_at = at};
    TRY(store.insert_threat(threat, std::nullopt, db::actions::kQuarantined));
  }
  TRY(store.finish_quarantine(id, at));
  logging::info("In quarantine, and listed again: {}", file.path.string());
  return {};
}

/// Damage inside a text shows only in this.
bool tells_of(const db::QuarantineItem& item, const QuarantinedFile& file) {
  const bool is_its_threat =
      !file.threat || (item.threat_name == file.threat->name && item.severity == file.threat->severity);
  if (!is_its_threat || item.size != file.size) return false;
  if (item.original_path == file.path || !refuse_silent_folder(item.original_path).ok()) return true;
  const auto place = SourceFile::hold(item.original_path);
  return place.ok() && place->way_back == file.path;
}

Result<> settle_item(const std::string& id, const std::vector<db::QuarantineItem>& listed,
                     db::Database& store, QuarantineVault& vault) {
  const QuarantinedFile file = TRY(vault.describe(id));
  const auto item = std::ranges::find(listed, id, &db::QuarantineItem::id);
  if (item != listed.end()) return tells_of(*item, file) ? Result<>() : list_again(id, file, store);
  TRY(refuse_silent_folder(file.path));
  if (never_left(id, file, vault).value_or(false)) return vault.delete_file(id);
  // It may be listed still, but under a damaged id.
  for (const db::QuarantineItem& other : listed) {
    const bool has_its_path = other.original_path == file.path;
    if (has_its_path && !TRY(vault.holds(other.id))) TRY(store.delete_quarantine_item(other.id));
  }
  return list_again(id, file, store);
}

/// Every item of the vault is listed, whatever happened to the store.
Result<> settle_list(db::Database& store, QuarantineVault& vault) {
  const std::lock_guard one_at_a_time(one_decision);
  // In this order: whoever takes a file in lists it first, and whoever deletes one forgets it last.
  const std::vector<std::string> held = vault.ids();
  const std::vector<db::QuarantineItem> restored = TRY(store.restored_quarantine_items());
  const std::vector<db::QuarantineItem> listed = TRY(store.get_quarantine_items());
  Result<> all;
  for (const std::string& id : held) {
    const bool is_known = std::ranges::count(restored, id, &db::QuarantineItem::id) > 0;
    if (!is_known && vault.has_file(id)) note(settle_item(id, listed, store, vault), all);
  }
  return all;
}

}  // namespace

Result<> note_taken(db::Database& store, const QuarantineVault& vault) {
  const auto taken = taken_at.lock_anyway();
  while (!taken->empty()) {
    const auto next = taken->begin();
    const bool is_deleted = !TRY(vault.holds(next->first));
    if (!is_deleted) TRY(store.finish_quarantine(next->first, next->second));
    taken->erase(next);
  }
  return {};
}

Result<> settle_under_way(db::Database& store, QuarantineVault& vault) {
  Result<> all;
  {
    const std::lock_guard nobody_takes(one_taking);
    note(settle_takings("", store, vault), all);
  }
  std::set<std::string> mounts;
  for (const auto& item : TRY(store.quarantine_items_under_way("taking")))
    mounts.insert(platform::mount_elsewhere(item.original_path));
  mounts.erase("");
  for (const std::string& mount : mounts) {
    // Who takes something there may hang; the rest is settled later.
    const std::unique_lock nobody_takes(one_taking_from.of(mount), std::try_to_lock);
    if (nobody_takes) note(settle_takings(mount, store, vault), all);
  }
  // Its lock may just have been held, or its mount have come or gone in between.
  if (!TRY(store.quarantine_items_under_way("taking")).empty()) note(does_not_answer(), all);
  {
    const std::lock_guard nobody_decides(one_decision);
    for (const auto& item : TRY(store.quarantine_items_under_way("deleting")))
      note(go_on_deleting(item.id, store, vault), all);
    for (const std::string& id : std::set<std::string>(*deleted_but_listed.lock_anyway()))
      note(forget_deleted(id, store, vault), all);
  }
  for (const auto& item : TRY(store.restored_quarantine_items()))
    note(go_on_restoring(item.id, store, vault), all);
  return all;
}

Result<> settle_last_run(db::Database& store, QuarantineVault& vault) {
  vault.tidy();
  Result<> all = settle_under_way(store, vault);
  note(settle_list(store, vault), all);
  return all;
}

}  // namespace quarantine
