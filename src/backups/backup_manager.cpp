#include "backups/backup_manager.h"

#include <algorithm>

#include "backups/original_file.h"
#include "backups/restoring.h"
#include "base/ids.h"
#include "base/logging.h"
#include "platform/accounts.h"

namespace backups {

namespace {

namespace fs = std::filesystem;

constexpr uint64_t kMostBytes = 2048ull * 1024 * 1024;
constexpr std::size_t kPiece = 256 * 1024;
constexpr std::string_view kBackingUp = "Failed to backup file";

uint64_t total_size(const BackupList& list) {
  uint64_t total = 0;
  for (const auto& [path, versions] : list)
    for (const BackupEntry& entry : versions) total += entry.size_bytes;
  return total;
}

Result<> write_content(const OpenFile& source, const files::Facts& facts, const OpenFile& target) {
  return read_unchanged(source, facts, kPiece,
                        [&](std::string_view piece) { return files::write_all(target, piece); });
}

/// Gives what was copied. The copy has the rights that the file is to come back with; we must be able to read
/// it.
Result<files::Facts> make_copy(const fs::path& file, const fs::path& copy_path) {
  const OpenFile source = TRY(files::open_regular(file, files::Links::Refuse));
  const files::Facts facts = TRY(files::facts(source));
  const OpenFile copy = TRY(files::create_new(copy_path));
  TRY(write_content(source, facts, copy));
  platform::give_rights(platform::rights_of_restored(TRY(platform::rights_of(source)), copy), copy);
  files::set_mode(copy, TRY(files::facts(copy)).mode | 0400).ignore();  // not every disk has them
  return facts;
}

AppError no_backup() { return error::config("No backup found for this file"); }

/// Takes the oldest of too many versions out of the list.
std::optional<BackupEntry> drop_oldest(std::vector<BackupEntry>& versions, std::optional<uint32_t> keeping) {
  if (versions.size() <= kMaxVersions) return std::nullopt;
  const auto oldest =
      std::ranges::find_if(versions, [&](const BackupEntry& entry) { return entry.version != keeping; });
  if (oldest == versions.end()) return std::nullopt;
  BackupEntry dropped = std::move(*oldest);
  versions.erase(oldest);
  return dropped;
}

}  // namespace

/// New versions on their way into the list. Until they are made, nothing but unfinished copies is new on the
/// disk.
struct BackupManager::Changes {
  struct Copy {
    fs::path now, place;
  };

  explicit Changes(BackupList now) : list(std::move(now)), size(total_size(list)) {}
  Changes(const Changes&) = delete;
  ~Changes() {
    for (const Copy& copy : copies) files::remove(copy.now).ignore();
  }

  /// As it will be, with the size of all versions together.
  BackupList list;
  uint64_t size;
  std::vector<Copy> copies;
  /// Copies that the list won't name any more.
  std::vector<fs::path> dropped;

  /// Of more than five versions the oldest go, but never `keeping`. Gives the last that went.
  std::optional<uint32_t> drop_too_many(const std::string& path, std::optional<uint32_t> keeping) {
    std::optional<uint32_t> last;
    while (const auto oldest = drop_oldest(list[path], keeping)) {
      size -= oldest->size_bytes;
      dropped.push_back(oldest->backup_path);
      last = oldest->version;
    }
    return last;
  }
};

BackupManager::BackupManager(const fs::path& data_folder)
    : folder_(data_folder / "ransomware_backups"),
      restoring_(folder_ / "restoring.txt"),
      index_(folder_),
      list_(index_.read()) {
  files::remove_unfinished(folder_);
  index_.remove_left_over(list_);
  for (const auto& [path, versions] : list_) index_.note_path(path);  // earlier versions of Quelvane did not
  const Result<std::string> restoring = files::read(restoring_, kLongestPath);
  if (restoring.ok() && remove_unfinished_restore(*restoring).ok()) files::remove(restoring_).ignore();
}

Result<BackupEntry> BackupManager::add(Changes& changes, const std::string& path,
                                       const platform::FilePlace& file) const {
  const files::Facts facts = TRY(check_file(file));
  if (changes.size + facts.size > kMostBytes)
    return error::config("Backup storage limit reached (2GB). Remove old backups.");
  const auto known = changes.list.find(path);
  uint32_t version = known == changes.list.end() ? 1 : known->second.back().version + 1;
  // After a list was lost, its copies are still there.
  while (files::exists(index_.place_of(path, version))) ++version;
  const fs::path place = index_.place_of(path, version);

  for (const fs::path& folder : {folder_, place.parent_path()})
    TRY(explain("Failed to create version dir", files::create_private_folder(folder)));
  index_.note_path(path);
  changes.copies.push_back(
      {folder_ / (ids::uuid().substr(0, 8) + ".new"), place});  // for remove_unfinished()
  const Result<files::Facts> copied = make_copy(file.path(), changes.copies.back().now);
  if (!copied.ok()) {
    files::remove(changes.copies.back().now).ignore();
    changes.copies.pop_back();
    return explain(kBackingUp, copied.error());
  }

  const std::string name = name_of(path);
  BackupEntry entry{.original_path = path,
                    .backup_path = place,
                    .file_name = name.empty() ? "unknown" : name,
                    .size_bytes = copied->size,
                    .backed_up_at = times::rfc3339(times::now()),
                    .version = version};
  if (platform::is_another_accounts(copied->owner)) entry.owner = copied->owner;
  changes.list[path].push_back(entry);
  changes.size += copied->size;
  return entry;
}

/// A copy gets its place once its content would outlast a power cut: an older list may still name that place.
/// Then the new names have to last, too.
Result<> BackupManager::put_in_place(Changes& changes) const {
  if (changes.copies.empty()) return {};
  const bool is_one = changes.copies.size() == 1;
  if (is_one) TRY(files::flush(TRY(files::open_regular(changes.copies.front().now))));
  else TRY(files::flush_disk_of(folder_));
  for (Changes::Copy& copy : changes.copies) {
    TRY(files::rename_new(copy.now, copy.place));
    copy.now = copy.place;
  }
  if (!is_one) return files::flush_disk_of(folder_);
  TRY(files::flush_folder(changes.copies.front().place.parent_path()));
  return files::flush_folder(folder_);
}

Result<> BackupManager::make(Changes& changes) {
  if (changes.copies.empty() && changes.dropped.empty()) return {};
  if (!index_.is_there()) TRY(explain(kBackingUp, index_.write(list_)));
  TRY(explain(kBackingUp, put_in_place(changes)));
  TRY(explain(kBackingUp, index_.write(changes.list)));
  changes.copies.clear();
  list_ = std::move(changes.list);
  // Only now nothing names them any more.
  for (const fs::path& copy : changes.dropped) files::remove(copy).ignore();
  return {};
}

Result<BackupManager::NewEntry> BackupManager::backup_keeping(const fs::path& file,
                                                              std::optional<uint32_t> keeping) {
  Changes changes(list_);
  BackupEntry entry = TRY(add(changes, file, TRY(find_file(file))));
  const std::optional<uint32_t> removed = changes.drop_too_many(file, keeping);
  TRY(make(changes));
  return NewEntry{std::move(entry), removed};
}

std::optional<uint32_t> BackupManager::make_room(const std::string& path, uint32_t keeping) {
  Changes changes(list_);
  const std::optional<uint32_t> removed = changes.drop_too_many(path, keeping);
  const Result<> made = make(changes);
  if (made.ok()) return removed;
  logging::warn("A version too many stays: {}", made.error().message);
  return std::nullopt;
}

Result<std::vector<BackupEntry>> BackupManager::backup_directory(const fs::path& folder,
                                                                 const std::stop_token& stop) {
  constexpr std::size_t kTogether = 500;  // the list is written once for so many files
  const std::vector<fs::path> files = TRY(files_in(folder));
  std::vector<BackupEntry> done;
  for (auto file = files.begin(); file != files.end() && !stop.stop_requested();) {
    Changes changes(list_);
    std::vector<BackupEntry> entries;
    for (; file != files.end() && entries.size() < kTogether && !stop.stop_requested(); ++file) {
      const Result<platform::FilePlace> place = find_file(*file);
      Result<BackupEntry> kept = place.ok() ? add(changes, *file, *place) : place.error();
      if (!kept.ok()) {
        warn_of_skipped(*file, kept.error());
        continue;
      }
      changes.drop_too_many(*file, {});
      entries.push_back(*std::move(kept));
    }
    const Result<> made = make(changes);
    for (BackupEntry& entry : entries) {
      if (made.ok()) done.push_back(std::move(entry));
      else warn_of_skipped(entry.original_path, made.error());
    }
  }
  return done;
}

Result<RestoreOutcome> BackupManager::restore(const std::string& path, std::optional<uint32_t> version,
                                              bool keep_current) {
  const auto known = list_.find(path);
  if (known == list_.end()) return no_backup();
  const std::vector<BackupEntry> versions = known->second;  // keeping what the file holds changes the list
  const auto chosen =
      version ? std::ranges::find(versions, *version, &BackupEntry::version) : std::prev(versions.end());
  if (chosen == versions.end()) return no_version(*version);
  const auto open_copy = [&] { return files::open_regular(chosen->backup_path, files::Links::Refuse); };
  const Result<OpenFile> found = open_copy();
  if (!found.ok()) return error::config("Backup file is missing");

  platform::FileRights rights = TRY(platform::rights_of(*found));
  if (chosen->owner) rights.owner = chosen->owner;
  const Restore restore{
      .version = chosen->version,
      .find_held = [&](const platform::FilePlace& now) -> Result<std::optional<uint32_t>> {
        const auto is_held = [&](const BackupEntry& entry) {
          return same_contents(now.path(), entry.backup_path).value_or(false);
        };
        if (is_held(*chosen)) return std::optional(chosen->version);
        const auto held = std::ranges::find_if(versions, is_held);
        return held == versions.end() ? std::nullopt : std::optional(held->version);
      },
      .keep = [&](const platform::FilePlace& now) -> Result<NewVersion> {
        Changes changes(list_);
        const BackupEntry kept = TRY(add(changes, path, now));
        TRY(make(changes));
        return NewVersion{.version = kept.version};
      },
      .take_back = [&](uint32_t kept) { delete_backup(path, kept).ignore(); },  // else there is one more
      .write = [&](const OpenFile& target) -> Result<> {
        const OpenFile copy = TRY(open_copy());
        return write_content(copy, TRY(files::facts(copy)), target);
      },
      .rights = std::move(rights)};
  files::replace(restoring_, path).ignore();  // else the file's next restore removes what a crash left
  Result<RestoreOutcome> restored = restore_over(path, restore, keep_current);
  files::remove(restoring_).ignore();
  RestoreOutcome outcome = TRY(std::move(restored));
  // Only now, as what is in its place may still have been refused.
  if (outcome.kept_new && !outcome.could_not_keep) outcome.removed = make_room(path, chosen->version);
  return outcome;
}

Result<> BackupManager::delete_backup(const std::string& path, uint32_t version) {
  const auto known = list_.find(path);
  if (known == list_.end()) return no_backup();
  std::vector<BackupEntry>& versions = known->second;
  const auto entry = std::ranges::find(versions, version, &BackupEntry::version);
  if (entry == versions.end()) return no_version(version);
  TRY(explain("Failed to delete backup", files::remove(entry->backup_path)));
  versions.erase(entry);
  if (versions.empty()) {
    index_.forget_path(path);
    list_.erase(known);
  }
  // Where this fails, the next start sees that the copy is gone.
  const Result<> written = index_.write(list_);
  if (!written.ok()) logging::warn("The list of backups is not up to date: {}", written.error().message);
  return {};
}

std::vector<BackupEntry> BackupManager::get_file_versions(const std::string& path) const {
  const auto known = list_.find(path);
  return known == list_.end() ? std::vector<BackupEntry>() : known->second;
}

std::vector<BackupEntry> BackupManager::all_versions() const {
  std::vector<BackupEntry> all;
  for (const auto& [path, versions] : list_) all.insert(all.end(), versions.begin(), versions.end());
  return all;
}

BackupStats BackupManager::get_stats() const {
  BackupStats stats{
      .total_files = list_.size(), .total_size_bytes = total_size(list_), .backup_dir = folder_};
  for (const auto& [path, versions] : list_) stats.total_versions += versions.size();
  return stats;
}

Result<bool> same_contents(const fs::path& a, const fs::path& b) {
  const OpenFile first = TRY(files::open_regular(a)), second = TRY(files::open_regular(b));
  if (TRY(files::facts(first)).size != TRY(files::facts(second)).size) return false;
  std::string piece(kPiece, '\0'), other(kPiece, '\0');
  for (;;) {
    const std::size_t count = TRY(files::read_piece(first, piece));
    if (TRY(files::read_piece(second, other)) != count) return false;
    if (std::string_view(piece).substr(0, count) != std::string_view(other).substr(0, count)) return false;
    if (count == 0) return true;
  }
}

}  // namespace backups
