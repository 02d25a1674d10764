#include "backups/restoring.h"

#include <algorithm>
#include <cerrno>
#include <fmt/format.h>
#include <mutex>

#include "backups/original_file.h"
#include "base/hasher.h"
#include "base/ids.h"
#include "base/missing_drive.h"
#include "platform/accounts.h"
#include "platform/mounts.h"

namespace backups {

namespace {

using platform::FilePlace;

constexpr std::string_view kFailed = "Failed to restore file";

AppError has_changed() {
  return error::config("It changed in the meantime, so nothing was restored. Try again.");
}

/// Where the path leads. The folders to it are made, also where the person's own link leads to nothing.
Result<FilePlace> place_of(const std::filesystem::path& path) {
  Result<FilePlace> place = platform::make_place(path);
  if (place.ok()) return place;
  const bool is_for_links = place.error().system_error == ELOOP;
  return explain(is_for_links ? "Nothing was restored" : "Failed to create restore directory", place.error());
}

/// Always the same for one file, so that what a crash left is found again. Every disk has room for
/// such a name.
std::string unfinished_name(const std::string& name) {
  return fmt::format(".{}.restoring", hasher::sha256_bytes(name).substr(0, 16));
}

std::optional<files::Facts> facts_of(const FilePlace& file) {
  return files::facts(file.path(), files::Links::Refuse).optional();
}

/// The rights of the file in its place. Nothing for one of another account: it may have put its own there, to
/// be let into what was closed to it.
std::optional<platform::FileRights> own_rights(const FilePlace& file, const OpenFile& target) {
  const Result<OpenFile> there = file.folder.find(file.name);
  Result<platform::FileRights> rights = there.ok() ? platform::rights_of(*there) : there.error();
  const Result<files::Facts> made = files::facts(target);
  const bool is_own = rights.ok() && made.ok() && rights->owner == made->owner;
  return is_own ? std::move(rights).optional() : std::nullopt;
}

/// Without any that were noted, nobody but the person has had a right to the version.
platform::FileRights noted_rights(const Restore& restore) {
  return restore.rights.value_or(platform::FileRights{.mode = 0600});
}

/// What the new file gets. The person may have shared the file since the version was kept, or another account
/// may have given its name to one that it can read.
platform::FileRights rights_for(const FilePlace& file, const OpenFile& target, const Restore& restore) {
  const platform::FileRights kept = platform::rights_of_restored(noted_rights(restore), target);
  const std::optional<platform::FileRights> now = own_rights(file, target);
  if (!now) return kept;
  return !restore.rights && file.is_ours ? *now : platform::limited_for_others(*now, kept);
}

/// Whether it is the same file with the same content. Its other facts change with its name.
bool is_same(const files::Facts& a, const files::Facts& b) {
  return a.identity == b.identity && a.size == b.size && a.modified == b.modified;
}

bool cannot_exchange(const AppError& failure) {
  constexpr int kNotKnown[] = {EINVAL, ENOSYS, EOPNOTSUPP};
  return std::ranges::find(kNotKnown, failure.system_error) != std::end(kNotKnown);
}

/// Puts the finished file where the one from `before` stands. That comes out in the same step, and only then
/// is it certain what it was: what somebody saved there in the last instant goes back. What is left under the
/// finished file's name nobody needs.
Result<> take_place(const std::filesystem::path& finished, const std::filesystem::path& place,
                    const files::Facts& before) {
  constexpr int kMostSaves = 100;  // within the few instants that this takes
  files::Facts expected = before, put = TRY(files::facts(finished, files::Links::Refuse));
  for (int saves = 0; saves < kMostSaves; ++saves) {
    const Result<> done = files::exchange(finished, place);
    if (!done.ok() && cannot_exchange(done.error())) return files::rename(finished, place);
    if (!done.ok() && !files::is_gone(done.error())) return done;
    if (!done.ok()) {  // the file was deleted, so none comes out
      const Result<> alone = files::rename_new(finished, place);
      if (!alone.ok() && alone.error().system_error == EEXIST) continue;
      return alone.ok() && saves > 0 ? has_changed() : alone;
    }
    const files::Facts out = TRY(files::facts(finished, files::Links::Refuse));
    if (is_same(out, expected)) {
      files::remove(finished).ignore();  // else the file's next restore does it
      return saves > 0 ? has_changed() : Result<>();
    }
    expected = std::exchange(put, out);
  }
  return has_changed();
}

/// Puts a new file in its place. `before` is what was known of the file when it was kept; nothing when there
/// was none.
Result<> put_in_place(const FilePlace& file, const std::optional<files::Facts>& before,
                      const Restore& restore) {
  const std::filesystem::path place = file.path();
  std::filesystem::path unfinished = file.folder.at(unfinished_name(file.name));
  const auto put = [&]() -> Result<> {
    // Another account may have taken this name, where nobody can remove its files.
    if (!files::remove(unfinished).ok()) unfinished = file.folder.at(unfinished_name(ids::uuid()));
    const OpenFile target = TRY(files::create_new(unfinished));
    TRY(restore.write(target));
    const platform::FileRights rights = rights_for(file, target, restore);
    if (facts_of(file) != before) return has_changed();
    platform::give_rights(rights, target);
    TRY(files::flush(target));
    if (facts_of(file) != before) return has_changed();
    if (restore.given_up.stop_requested()) return does_not_answer();
    return before ? take_place(unfinished, place, *before) : files::rename_new(unfinished, place);
  };
  const Result<> done = put();
  if (!done.ok()) {
    files::remove(unfinished).ignore();
    return done.error().system_error == EEXIST ? has_changed() : done;
  }
  files::flush_folder(file.folder.itself()).ignore();  // the file is flushed, and not every disk can do this
  return {};
}

/// Whether its folder takes no new file from the person, or something is mounted in the file's place.
bool is_fixed_in_place(const AppError& failure) {
  constexpr int kFixed[] = {EACCES, EPERM, EROFS, EBUSY};
  return std::ranges::find(kFixed, failure.system_error) != std::end(kFixed);
}

/// Whether others may read this file, but not the version. They may have it open already, so that taking
/// rights from it would come too late.
bool opens_to_others(const platform::FileRights& file, const platform::FileRights& version) {
  constexpr uint32_t kOthersRead = 0044;
  return (file.mode & ~platform::limited_for_others(file, version).mode & kOthersRead) != 0;
}

/// The file itself, to be written over. Not one that another account may have put there to read what was
/// closed to it.
Result<OpenFile> open_in_place(const FilePlace& file, const files::Facts& before, const Restore& restore) {
  constexpr uint32_t kEverybodyReads = 0004;
  const platform::FileRights version = noted_rights(restore);
  const bool is_anothers = platform::is_another_accounts(before.owner);
  if (is_anothers && before.owner != version.owner && (version.mode & kEverybodyReads) == 0)
    return error::config("It belongs to another account now, so nothing was restored.");
  OpenFile target = TRY(files::open_to_write_over(file.path()));
  if (!is_anothers && !file.is_ours && opens_to_others(TRY(platform::rights_of(target)), version))
    return error::config("Other accounts can read the file in its place, so nothing was restored.");
  if (TRY(files::facts(target)) != before) return has_changed();
  if (restore.given_up.stop_requested()) return does_not_answer();
  return target;
}

Result<RestoreOutcome> write_over(const OpenFile& target, const Restore& restore,
                                  const RestoreOutcome& outcome) {
  const auto write = [&]() -> Result<> {
    TRY(files::clear(target));
    TRY(restore.write(target));
    return files::flush(target);
  };
  const Result<> written = explain(kFailed, write());
  if (written.ok()) return outcome;
  if (!outcome.kept_as) return written.error();
  return error::config(
      fmt::format("{} (what it held before is kept as v{})", written.error().message, *outcome.kept_as));
}

}  // namespace

Result<> remove_unfinished_restore(const std::filesystem::path& path) {
  TRY(check_path(path));
  const FilePlace file = TRY(platform::find_place(path));
  return files::remove(file.folder.at(unfinished_name(file.name)));
}

Result<RestoreOutcome> restore_over(const std::filesystem::path& path, const Restore& restore,
                                    bool keep_current) {
  TRY(check_path(path));
  const std::filesystem::path mount = platform::mount_point_of(path);
  if (restore.mount) TRY(refuse_below_missing_drive(path, *restore.mount));
  const FilePlace file = TRY(place_of(path));
  if (platform::mount_point_of(mount) != mount) return has_changed();  // it would be hidden once that is back
  const std::lock_guard one_at_a_time(turn_in(file.folder));
  RestoreOutcome outcome{.version = restore.version};
  const std::optional<files::Facts> before = facts_of(file);
  if (before) {
    if (!before->is_regular) {
      return error::config("Something that is not a file is in its place now, so nothing was restored.");
    }
    outcome.kept_as = TRY(restore.find_held(file));
    outcome.unchanged = outcome.kept_as == restore.version;
    if (outcome.unchanged) return outcome;
    if (!outcome.kept_as && keep_current) {
      const Result<NewVersion> kept = restore.keep(file);
      if (!kept.ok()) {
        outcome.could_not_keep = kept.error().for_person();
        return outcome;
      }
      outcome.kept_as = kept->version;
      outcome.kept_new = true;
      outcome.removed = kept->removed;
    }
    outcome.not_kept = !outcome.kept_as;
  }
  Result<> restored = put_in_place(file, before, restore);
  if (!restored.ok() && before && is_fixed_in_place(restored.error())) {
    const Result<OpenFile> target = open_in_place(file, *before, restore);
    if (target.ok()) return write_over(*target, restore, outcome);
    restored = target.error();
  }
  if (restored.ok()) return outcome;
  // A distant disk may do what it reports as failed.
  const bool is_certain = restored.error().kind != error::Kind::Io || facts_of(file) == before;
  if (outcome.kept_new && is_certain && restore.take_back) restore.take_back(*outcome.kept_as);
  return explain(kFailed, restored.error());
}

}  // namespace backups
