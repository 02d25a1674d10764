/*
 * Backs up, lists, deletes and restores versions in a Vault, and moves local versions into one.
 * Lookups by path fetch the vault's whole list anew and filter it, so nothing goes stale between
 * calls; a version number is then matched to the vault's own entry and id. A restore gives
 * restore_over() callbacks that find, keep and write content, based on the list fetched at its
 * start. A move deletes a local version only once the vault has it.
 */
#include "backups/protected_backups.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "backups/original_file.h"
#include "backups/restoring.h"
#include "base/hasher.h"
#include "base/logging.h"

namespace backups {

namespace {

std::vector<BackupEntry> entries_of(const std::vector<KeptVersion>& versions) {
  std::vector<BackupEntry> entries;
  std::ranges::transform(versions, std::back_inserter(entries), entry_of);
  return entries;
}

}  // namespace

Result<BackupEntry> ProtectedBackups::backup_file(const std::filesystem::path& file) {
  const platform::FilePlace place = TRY(find_file(file));
  TRY(check_file(place));
  // The content is read from the resolved place, but the version is filed under the path as it was
  // given.
  return entry_of(TRY(vault_.keep_file(file, place.path(), {}, {})).version);
}

Result<std::vector<BackupEntry>> ProtectedBackups::backup_directory(const std::filesystem::path& folder,
                                                                    const std::stop_token& stop) {
  std::vector<BackupEntry> done;
  for (const std::filesystem::path& file : TRY(files_in(folder))) {
    // Asked to stop, it still succeeds with the files done so far, as their versions are kept
    // already. A file that fails is logged and left out, so it doesn't end the others.
    if (stop.stop_requested()) break;
    Result<BackupEntry> entry = backup_file(file);
    if (entry.ok()) done.push_back(*std::move(entry));
    else warn_of_skipped(file, entry.error());
  }
  return done;
}

Result<std::vector<BackupEntry>> ProtectedBackups::list_backups() { return entries_of(TRY(vault_.list())); }

Result<std::vector<KeptVersion>> ProtectedBackups::versions_of(const std::string& path) {
  std::vector<KeptVersion> versions = TRY(vault_.list());
  // Paths must match byte for byte: "/a/./b" finds nothing that was kept for "/a/b".
  std::erase_if(versions, [&](const KeptVersion& version) { return version.original_path != path; });
  std::ranges::stable_sort(versions, {}, &KeptVersion::version);
  return versions;
}

Result<std::vector<BackupEntry>> ProtectedBackups::get_file_versions(const std::string& path) {
  return entries_of(TRY(versions_of(path)));
}

Result<> ProtectedBackups::delete_backup(const std::string& path, uint32_t version) {
  const std::vector<KeptVersion> versions = TRY(versions_of(path));
  const auto found = std::ranges::find(versions, version, &KeptVersion::version);
  return found == versions.end() ? no_version(version) : vault_.remove(found->id);
}

Result<RestoreOutcome> ProtectedBackups::restore(const std::string& path, std::optional<uint32_t> version,
                                                 bool keep_current, const std::stop_token& given_up) {
  const std::vector<KeptVersion> versions = TRY(versions_of(path));
  if (!version && versions.empty()) return error::config("No backup found for this file");
  // The versions are sorted by number, so of 3, 4 and 7 a call without a version takes 7. The test
  // above keeps std::prev away from an empty list. It also means that end() is reached only when a
  // version was given, so *version below holds one.
  const auto chosen =
      version ? std::ranges::find(versions, *version, &KeptVersion::version) : std::prev(versions.end());
  if (chosen == versions.end()) return no_version(*version);

  // The callbacks refer to the local versions and chosen, so they must not be called once this
  // method has returned.
  return restore_over(path,
                      {.version = chosen->version,
                       .find_held = [&](const platform::FilePlace& now) -> Result<std::optional<uint32_t>> {
                         const Result<std::string> sha256 = hasher::sha256_file(now.path());
                         if (!sha256.ok()) {
                           return error::config(
                               fmt::format("What {} holds now could not be read, so nothing was restored: {}",
                                           chosen->file_name(), sha256.error().message));
                         }
                         // Tried before the others, since several versions may hold the same
                         // bytes. If 2 and 5 do and 5 is chosen, the search below alone would
                         // answer 2, and the file would not seem to hold the chosen version
                         // already.
                         if (chosen->sha256 == *sha256) return std::optional(chosen->version);
                         const auto held = std::ranges::find(versions, *sha256, &KeptVersion::sha256);
                         return held == versions.end() ? std::nullopt : std::optional(held->version);
                       },
                       .keep = [&](const platform::FilePlace& now) -> Result<NewVersion> {
                         // Names the chosen version as the one to spare; otherwise keeping the
                         // present content could push out the very version that is about to be
                         // written back.
                         const Kept kept = TRY(vault_.keep_file(path, now.path(), chosen->version, {}));
                         return NewVersion{kept.version.version, kept.removed};
                       },
                       .write = [&](const OpenFile& target) { return vault_.read_into(*chosen, target); },
                       .given_up = given_up},
                      keep_current);
}

Result<BackupStats> ProtectedBackups::get_stats() {
  BackupStats stats{.is_protected = true, .all_kept_for_days = 7};
  // A path comes up once for each of its versions: two versions of one file and one of another
  // make total_files 2 and total_versions 3.
  std::set<std::string> paths;
  for (const KeptVersion& version : TRY(vault_.list())) {
    paths.insert(version.original_path);
    ++stats.total_versions;
    stats.total_size_bytes += version.size_bytes;
  }
  stats.total_files = paths.size();
  return stats;
}

Moved move_into_protected(BackupManager& local, Vault& vault, const std::stop_token& stop) {
  // A list of its own, so deleting versions below doesn't change what the loop walks over.
  const std::vector<BackupEntry> entries = local.all_versions();  // in the order in which they are to go
  Moved outcome;
  Result<std::vector<KeptVersion>> there = vault.list();
  for (const BackupEntry& entry : entries) {
    if (stop.stop_requested() || !there.ok()) break;
    // One that got there before, and could not be removed here, is not sent again.
    const auto is_this = [&](const KeptVersion& version) {
      // The local version number isn't sent to the vault, so it can't be compared. The time can,
      // because keep_file() below passes on the local one instead of letting the vault note its
      // own.
      return version.original_path == entry.original_path && version.backed_up_at == entry.backed_up_at;
    };
    if (std::ranges::none_of(*there, is_this)) {
      const auto sent = vault.keep_file(entry.original_path, entry.backup_path, {}, entry.backed_up_at);
      if (!sent.ok()) {
        logging::warn("Backups: v{} of {} was not moved where it is protected: {}", entry.version,
                      entry.original_path, sent.error().for_person());
        // Whoever answers no more would be waited for with every version.
        there = vault.list();
        // This version stays in the folder. If the fresh list failed as well, the loop ends before
        // the next one; otherwise only this one is passed over.
        continue;
      }
    }
    // Reached only when the vault has the version, sent just now or found in its list; deleting
    // first could lose it. It counts as moved even if deleting fails, since is_this will find it
    // next time.
    local.delete_backup(entry.original_path, entry.version).ignore();  // the next move sees to it
    ++outcome.moved;
  }
  if (!there.ok()) logging::warn("Backups: moving them ended early: {}", there.error().for_person());
  // Counts those that failed and those never reached: of 5, with one refused and a stop after the
  // third, 2 are moved and 3 left.
  outcome.left = entries.size() - outcome.moved;
  return outcome;
}

}  // namespace backups
