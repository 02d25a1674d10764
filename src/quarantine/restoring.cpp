#include <algorithm>
#include <cerrno>

#include "base/logging.h"
#include "base/missing_drive.h"
#include "db/exclusions.h"
#include "platform/answering.h"
#include "quarantine/places.h"
#include "quarantine/quarantine.h"
#include "quarantine/under_way.h"
#include "quarantine/vault_failure.h"

namespace quarantine {

namespace {

constexpr std::string_view kWriting = "Failed to write restored file";

/// Whoever waits or hangs with the file in a distant folder still has it in hand.
Result<> refuse_hanging(std::string_view id) {
  if (!in_hand_elsewhere.lock_anyway()->contains(id)) return {};
  return error::quarantine("The file is being moved already. Its folder answers slowly, or not at all.");
}

AppError is_not_connected() {
  return error::quarantine("The drive that it was on is not connected. Connect it, then restore the file.");
}

/// While nobody can tell whether the file has left its place, it may stand there still, also under another
/// name. A restore would forget that.
Result<> refuse_unsettled(std::string_view id, const Result<QuarantinedFile>& file, db::Database& store) {
  const auto taking = TRY(store.quarantine_items_under_way("taking"));
  if (std::ranges::count(taking, id, &db::QuarantineItem::id) == 0) return {};
  left_under_way.raise();
  return file.ok() && !is_connected(*file) ? is_not_connected() : does_not_answer();
}

/// Whether the vault has the file. Waits for whoever takes one in: until then it may have to stay in its
/// place.
Result<bool> is_taken(std::string_view id, const QuarantineVault& vault) {
  const std::lock_guard nobody_takes(one_taking);
  return vault.holds(id);
}

/// Where a file comes back to: a name in its old folder, which is held.
struct Place {
  platform::HeldFolder folder;
  std::string name;
  /// As the person knows it, and as the file watcher is told of it: without links.
  std::filesystem::path known, real;
};

Place place_in(platform::HeldFolder folder, const QuarantinedFile& file, const std::string& name) {
  const std::filesystem::path known = file.path.parent_path();
  const std::filesystem::path real = folder.real_path().value_or(known);
  return {std::move(folder), name, known / name, real / name};
}

/// Another account's links may lead into the person's own folders, where a file could do harm.
Result<platform::HeldFolder> make_folder(const std::filesystem::path& folder) {
  auto made = platform::HeldFolder::open_or_make(folder, platform::LinksOf::PersonAndRoot);
  const bool is_for_links = !made.ok() && made.error().system_error == ELOOP;
  return or_tell(is_for_links ? "The file stays in quarantine" : "Failed to create restore dir",
                 std::move(made));
}

/// Makes the whole file under a name that nobody looks at, and gives its SHA-256.
Result<std::string> write_beside(const std::filesystem::path& beside, std::string_view id,
                                 const QuarantinedFile& file, const QuarantineVault& vault) {
  TRY(or_tell(kWriting, files::remove(beside)));  // of an attempt that a crash ended
  const OpenFile target = TRY(or_tell(kWriting, files::create_new(beside)));
  std::string sha256 = TRY(vault.open_item(id, target));
  // Some disks refuse these, and the content matters more.
  if (file.rights) platform::give_rights(platform::rights_of_restored(*file.rights, target), target);
  if (file.modified) files::set_modified(target, *file.modified).ignore();
  TRY(or_tell(kWriting, files::flush(target)));
  return sha256;
}

/// The exclusion that makes scans and monitors leave the file alone. Each file has its own, also beside
/// others of the same content; it may have it since a restore that was cut off.
Result<db::Exclusion> trust(const std::filesystem::path& place, const std::string& sha256,
                            db::Database& store) {
  const std::vector<db::Exclusion> all = TRY(store.list_exclusions());
  const auto own = std::ranges::find_if(
      all, [&](const db::Exclusion& known) { return known.path == place && known.sha256 == sha256; });
  return own != all.end() ? *own : store.add_exclusion("file", place.native(), sha256);
}

/// What a restore that fails has done.
struct Attempt {
  std::optional<db::Exclusion> trusted;
  /// The disk broke off as the file got its name: nobody can tell whether it stands there.
  bool may_be_back = false;
};

/// Its content is trusted before it appears, so scans and monitors leave it alone; whatever takes its name is
/// looked at like any other file.
Result<> put_in_place(const Place& place, std::string_view id, const QuarantinedFile& file,
                      db::Database& store, QuarantineVault& vault, Attempt& attempt,
                      const std::stop_token& given_up) {
  const std::filesystem::path beside = place.folder.at(unfinished_name(id));
  const std::filesystem::path real_beside = place.real.parent_path() / unfinished_name(id);
  vault.note_restored(real_beside);
  const auto put = [&]() -> Result<> {
    // A scan may meet the file while it is written. Items of other editions don't tell the digest before.
    if (file.sha256) attempt.trusted = TRY(trust(place.known, *file.sha256, store));
    const std::string sha256 = TRY(write_beside(beside, id, file, vault));
    if (!file.sha256) attempt.trusted = TRY(trust(place.known, sha256, store));
    if (given_up.stop_requested()) return does_not_answer();
    TRY(store.mark_threat_restored(id));
    Result<> placed = files::rename_new(beside, place.folder.at(place.name));
    if (placed.ok()) placed = flush_names(place.folder);  // the file itself is flushed
    attempt.may_be_back = !placed.ok() && files::is_cut_off(placed.error());
    return or_tell(kWriting, placed);
  };
  const Result<> done = put();
  if (!done.ok()) files::remove(beside).ignore();
  vault.forget_restored(real_beside);
  return done;
}

/// Gives its path, without links.
Result<std::filesystem::path> put_back(std::string_view id, db::Database& store, QuarantineVault& vault,
                                       Attempt& attempt, const std::stop_token& given_up) {
  const QuarantinedFile file = TRY(vault.describe(id));
  const std::filesystem::path mount = platform::mount_point_of(file.path);
  if (file.mount) TRY(refuse_below_missing_drive(file.path, *file.mount));
  auto made = make_folder(file.path.parent_path());
  if (!made.ok() && !is_connected(file)) return is_not_connected();
  platform::HeldFolder folder = TRY(std::move(made));
  if (platform::mount_point_of(mount) != mount) return is_not_connected();  // it went as the folder was held
  const std::string name = free_name(folder, file.path.filename());
  const Place place = place_in(std::move(folder), file, name);
  TRY(put_in_place(place, id, file, store, vault, attempt, given_up));
  return place.real;
}

/// After a restore that failed. Gives what to tell the person. While nobody can tell where the file is, or
/// the store can't take back what it noted, it is still on its way back, and everybody can see it in
/// quarantine.
AppError stay_in_quarantine(std::string_view id, const Attempt& attempt, AppError why, db::Database& store) {
  const auto take_back = [&]() -> Result<> {
    if (attempt.may_be_back) return why;
    if (attempt.trusted) TRY(store.remove_exclusion(attempt.trusted->id));
    return store.return_to_quarantine(id);
  };
  const Result<> taken_back = take_back();
  if (taken_back.ok()) return why;
  logging::warn("A file is still on its way out of quarantine: {}", taken_back.error().display());
  left_under_way.raise();
  why.message += ". Quelvane will try again by itself.";
  return why;
}

Result<> restore(std::string_view id, db::Database& store, QuarantineVault& vault,
                 const std::stop_token& given_up) {
  if (!TRY(is_taken(id, vault))) {
    return error::quarantine("The quarantined copy of this file is missing, so nothing was restored.");
  }
  TRY(note_taken(store, vault));  // once it is back, nobody can tell any more when it had left
  const auto file = vault.describe(id);
  TRY(refuse_unsettled(id, file, store));
  if (file.ok() && file->size > room_at(file->path.parent_path()))
    return or_tell(kWriting, Result<>(error::io(ENOSPC)));
  // Should the program die from here on, the next start sees that the file is to come back.
  const bool listed = TRY(store.restore_quarantine_item(id));
  Attempt attempt;
  const auto place = put_back(id, store, vault, attempt, given_up);
  if (!place.ok()) return stay_in_quarantine(id, attempt, place.error(), store);
  vault.finish_restore(id, *place);
  if (vault.has_file(id)) left_under_way.raise();
  if (listed) logging::info("Restored quarantine item: {}", id);
  else logging::warn("Quarantine item not found: {}", id);
  return {};
}

/// Whether the store says so of a file that the vault has.
Result<bool> is_on_its_way_back(std::string_view id, db::Database& store) {
  const auto on_their_way = TRY(store.restored_quarantine_items());
  return std::ranges::count(on_their_way, id, &db::QuarantineItem::id) > 0;
}

/// For a file that was on its way back, and is to go for good after all.
Result<> distrust(std::string_view id, const QuarantinedFile& file, db::Database& store) {
  if (!TRY(is_on_its_way_back(id, store))) return {};
  for (const db::Exclusion& known : TRY(store.list_exclusions())) {
    const std::filesystem::path place = known.path;
    const bool is_its_own = known.sha256 == file.sha256 && place.parent_path() == file.path.parent_path();
    if (!is_its_own) continue;
    const auto stands = platform::look_anywhere<bool>(
        place, [place](const auto&) { return files::exists(place); }, {}, std::chrono::seconds(1));
    if (stands == false) TRY(store.remove_exclusion(known.id));
  }
  return {};
}

/// For content that stands in its place already: the program died right after it got there. False when it
/// doesn't.
Result<bool> finish_restoring(std::string_view id, const QuarantinedFile& file, db::Database& store,
                              QuarantineVault& vault) {
  auto folder = platform::HeldFolder::open(file.path.parent_path(), platform::LinksOf::PersonAndRoot);
  if (!folder.ok() && files::is_cut_off(folder.error())) return does_not_answer();
  const auto name = folder.ok() ? TRY(name_of_restored(*folder, file)) : std::nullopt;
  if (!name) return false;
  const Place place = place_in(std::move(folder).value(), file, *name);
  TRY(trust(place.known, *file.sha256, store));
  TRY(store.mark_threat_restored(id));
  files::remove(place.folder.at(unfinished_name(id))).ignore();
  TRY(or_tell(kWriting, flush_names(place.folder)));
  vault.finish_restore(id, place.real);
  return true;
}

/// For one that was on its way back when the program died.
Result<> restore_or_finish(std::string_view id, db::Database& store, QuarantineVault& vault,
                           const std::stop_token& given_up) {
  const auto file = vault.describe(id);
  if (file.ok() && TRY(finish_restoring(id, *file, store, vault))) return {};
  return restore(id, store, vault, given_up);
}

/// Keeps everybody else from deciding on a file, from under `one_decision` on.
class InHand {
 public:
  explicit InHand(std::string_view id) : id_(id) { in_hand_elsewhere.lock_anyway()->insert(id_); }
  InHand(const InHand&) = delete;
  ~InHand() { in_hand_elsewhere.lock_anyway()->erase(id_); }

 private:
  const std::string id_;
};

/// A folder of another computer may fall silent while the file is written there. The file then stays in
/// quarantine, unless it was getting its name already.
Result<> bring_back(std::string_view id, db::Database& store, QuarantineVault& vault,
                    decltype(restore)& way_back, std::unique_lock<std::mutex> decision) {
  const auto file = vault.describe(id);
  const std::string mount = file.ok() ? platform::mount_elsewhere(file->path) : "";
  if (mount.empty()) return way_back(id, store, vault, {});
  auto work = [&store, &vault, &way_back, id = std::string(id), in_hand = std::make_shared<InHand>(id),
               owners = std::pair(store.weak_from_this().lock(), vault.weak_from_this().lock())](
                  const std::stop_token& given_up) mutable {
    const auto until_here = std::move(in_hand);
    return way_back(id, store, vault, given_up);
  };
  decision.unlock();
  const std::lock_guard one_at_a_time(one_return_to.of(mount));
  return platform::look_anywhere<Result<>>(file->path, std::move(work), {}).value_or(does_not_answer());
}

}  // namespace

Result<> restore_item(std::string_view id, db::Database& store, QuarantineVault& vault) {
  std::unique_lock decision(one_decision);
  TRY(refuse_hanging(id));
  const bool is_begun = TRY(is_on_its_way_back(id, store));  // it may stand in its place by now
  return bring_back(id, store, vault, is_begun ? restore_or_finish : restore, std::move(decision));
}

Result<> go_on_restoring(std::string_view id, db::Database& store, QuarantineVault& vault) {
  if (!vault.has_file(id)) return {};
  const auto file = vault.describe(id);
  if (file.ok() && !is_in_sight(*file))
    return does_not_answer();  // what is mounted there later would hide it
  std::unique_lock decision(one_decision);
  TRY(refuse_hanging(id));
  // It may be back by now, and even taken anew. In this order: whoever takes a file in lists it before the
  // vault has it.
  if (!vault.has_file(id) || !TRY(is_on_its_way_back(id, store))) return {};
  return bring_back(id, store, vault, restore_or_finish, std::move(decision));
}

Result<> delete_item(std::string_view id, db::Database& store, QuarantineVault& vault) {
  const std::lock_guard one_at_a_time(one_decision);
  const Result<> deleted = go_on_deleting(id, store, vault);
  if (deleted.ok()) return {};
  const bool is_gone = !vault.holds(id).value_or(true);  // only the list doesn't know yet
  if (is_gone) deleted_but_listed.lock_anyway()->emplace(id);
  left_under_way.raise();
  return is_gone ? Result<>() : deleted;
}

Result<> go_on_deleting(std::string_view id, db::Database& store, QuarantineVault& vault) {
  TRY(refuse_hanging(id));
  if (TRY(is_taken(id, vault))) {
    const auto file = vault.describe(id);
    store.begin_quarantine_deletion(id).ignore();  // a full disk can't note it, and this makes room there
    TRY(vault.delete_file(id));
    if (file.ok()) TRY(distrust(id, *file, store));
  }
  if (TRY(store.delete_quarantine_item(id))) logging::info("Permanently deleted quarantine item: {}", id);
  else logging::warn("Quarantine item not found: {}", id);
  return {};
}

}  // namespace quarantine
