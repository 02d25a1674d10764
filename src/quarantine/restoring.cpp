#include <algorithm>
#include <mutex>

#include "base/logging.h"
#include "db/exclusions.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"
#include "quarantine/vault_failure.h"

namespace quarantine {

namespace {

constexpr std::string_view kWriting = "Failed to write restored file";

/// One decision about what is in quarantine at a time, whoever takes it.
std::mutex one_decision;

/// Makes the whole file under a name that nobody looks at, and gives its SHA-256.
Result<std::string> write_beside(const std::filesystem::path& beside, std::string_view id,
                                 const QuarantinedFile& file, const QuarantineVault& vault) {
  TRY(or_tell(kWriting, files::remove(beside)));  // of an attempt that a crash ended
  const OpenFile target = TRY(or_tell(kWriting, files::create_new(beside)));
  std::string sha256 = TRY(vault.open_item(id, target));
  // Some disks refuse these, and the content matters more.
  if (file.mode) files::set_mode(target, *file.mode).ignore();
  if (file.modified) files::set_modified(target, *file.modified).ignore();
  TRY(or_tell(kWriting, files::flush(target)));
  return sha256;
}

/// The exclusion that makes scans and monitors leave the file alone. Each file has its own, also beside
/// others of the same content; nothing when it has one since a restore that was cut off.
Result<std::optional<db::Exclusion>> trust(const std::filesystem::path& place, const std::string& sha256,
                                           db::Database& store) {
  const auto is_its_own = [&](const db::Exclusion& known) {
    return known.path == place && known.sha256 == sha256;
  };
  if (std::ranges::any_of(TRY(store.list_exclusions()), is_its_own)) return std::optional<db::Exclusion>();
  return std::optional(TRY(store.add_exclusion("file", place.native(), sha256)));
}

/// Everybody knows of the restored file before it appears.
Result<> put_in_place(const std::filesystem::path& place, std::string_view id, const QuarantinedFile& file,
                      db::Database& store, QuarantineVault& vault) {
  const std::filesystem::path beside = unfinished_name(place, id);
  vault.note_restored(beside);
  vault.note_restored(place);
  std::optional<db::Exclusion> trusted;
  const auto put = [&]() -> Result<> {
    // A scan may meet the file while it is written. Items of other editions don't tell the digest before.
    if (file.sha256) trusted = TRY(trust(place, *file.sha256, store));
    const std::string sha256 = TRY(write_beside(beside, id, file, vault));
    if (!file.sha256) trusted = TRY(trust(place, sha256, store));
    TRY(store.mark_threat_restored(id));
    return or_tell(kWriting, files::rename_new(beside, place));
  };
  const Result<> done = put();
  if (done.ok()) {
    files::flush_folder(place.parent_path()).ignore();  // the file is flushed, and not every disk can do this
    return done;
  }
  vault.forget_restored(place);
  if (trusted) store.remove_exclusion(trusted->id).ignore();
  files::remove(beside).ignore();
  return done;
}

Result<std::filesystem::path> put_back(std::string_view id, db::Database& store, QuarantineVault& vault) {
  const QuarantinedFile file = TRY(vault.describe(id));
  TRY(or_tell("Failed to create restore dir", files::create_folder(file.path.parent_path())));
  const std::filesystem::path place = free_place(file.path);
  TRY(put_in_place(place, id, file, store, vault));
  return place;
}

Result<> restore(std::string_view id, db::Database& store, QuarantineVault& vault) {
  if (!vault.has_file(id)) {
    return error::quarantine("The quarantined copy of this file is missing, so nothing was restored.");
  }
  // Should the program die from here on, the next start sees that the file is to come back.
  const bool listed = TRY(store.restore_quarantine_item(id));
  const auto place = put_back(id, store, vault);
  if (!place.ok()) {
    const Result<> undone = store.return_to_quarantine(id);
    if (!undone.ok()) logging::error("The quarantine misses a file: {}", undone.error().display());
    return place.error();
  }
  vault.finish_restore(id, *place);
  if (listed) logging::info("Restored quarantine item: {}", id);
  else logging::warn("Quarantine item not found: {}", id);
  return {};
}

/// For content that stands in its place already: the program died right after it got there.
Result<> finish_restoring(std::string_view id, const std::filesystem::path& place, const std::string& sha256,
                          db::Database& store, QuarantineVault& vault) {
  TRY(trust(place, sha256, store));
  TRY(store.mark_threat_restored(id));
  files::remove(unfinished_name(place, id)).ignore();
  files::flush_folder(place.parent_path()).ignore();
  vault.finish_restore(id, place);
  return {};
}

}  // namespace

Result<> restore_item(std::string_view id, db::Database& store, QuarantineVault& vault) {
  const std::lock_guard one_at_a_time(one_decision);
  return restore(id, store, vault);
}

void go_on_restoring(std::string_view id, db::Database& store, QuarantineVault& vault) {
  const std::lock_guard one_at_a_time(one_decision);
  if (!vault.has_file(id)) return;
  const auto file = vault.describe(id);
  const auto place = file.ok() ? where_it_stands(*file) : std::nullopt;
  const Result<> restored =
      place ? finish_restoring(id, *place, *file->sha256, store, vault) : restore(id, store, vault);
  if (!restored.ok()) logging::error("Could not go on restoring a file: {}", restored.error().display());
}

Result<> delete_item(std::string_view id, db::Database& store, QuarantineVault& vault) {
  const std::lock_guard one_at_a_time(one_decision);
  if (TRY(vault.holds(id))) {
    store.begin_quarantine_deletion(id).ignore();  // a full disk can't note it, and this makes room there
    TRY(vault.delete_file(id));
  }
  if (TRY(store.delete_quarantine_item(id))) logging::info("Permanently deleted quarantine item: {}", id);
  else logging::warn("Quarantine item not found: {}", id);
  return {};
}

}  // namespace quarantine
