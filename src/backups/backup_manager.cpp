#include "backups/backup_manager.h"

#include <algorithm>

#include "backups/original_file.h"
#include "backups/restoring.h"
#include "base/folder_entries.h"
#include "base/ids.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/accounts.h"
#include "platform/answering.h"

namespace backups {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr uint64_t kMostBytes = 2048ull * 1024 * 1024;
constexpr std::string_view kBackingUp = "Failed to backup file";
/// Begins the name of a note that has the path of a file which is being restored.
constexpr std::string_view kRestoring = "restoring";

uint64_t total_size(const BackupList& list) {
  uint64_t total = 0;
  for (const auto& [path, versions] : list)
    for (const BackupEntry& entry : versions) total += entry.size_bytes;
  return total;
}

Result<> check_room(uint64_t others, uint64_t size) {
  if (others + size <= kMostBytes) return {};
  return error::config("Backup storage limit reached (2GB). Remove old backups.");
}

AppError no_backup() { return error::config("No backup found for this file"); }

}  // namespace

/// What a file held, on its way into the list. Without a place there it goes again.
struct BackupManager::Copy {
  explicit Copy(fs::path unfinished) : now(std::move(unfinished)) {}
  Copy(Copy&& other) noexcept : now(std::exchange(other.now, {})), entry(std::move(other.entry)) {}
  ~Copy() {
    if (!now.empty()) files::remove(now).ignore();
  }

  fs::path now;
  BackupEntry entry;
};

/// Nothing of this lies in the person's folders, so nobody waits long for its lock.
struct BackupManager::Kept {
  BackupIndex index;
  BackupList list;
};

/// New versions on their way into the list, which is locked meanwhile. Until they are made, nothing but
/// unfinished copies is new on the disk.
struct BackupManager::Changes {
  explicit Changes(Locked<Kept>::Held held)
      : kept(std::move(held)), list(kept->list), size(total_size(list)) {}

  /// Makes the copy, which it takes, one more version of its file.
  Result<> add(Copy& copy) {
    BackupEntry& entry = copy.entry;
    const std::string& path = entry.original_path;
    TRY(check_room(size, entry.size_bytes));
    const auto known = list.find(path);
    entry.version = known == list.end() ? 1 : known->second.back().version + 1;
    // Some copies don't tell whose they are, or came back since the start.
    while (files::exists(kept->index.place_of(path, entry.version))) ++entry.version;
    const fs::path place = kept->index.place_of(path, entry.version);
    TRY(explain("Failed to create version dir", files::create_private_folder(place.parent_path())));
    kept->index.note_path(path);
    entry.backup_path = place;
    size += entry.size_bytes;
    list[path].push_back(entry);
    copies.push_back(std::move(copy));
    return {};
  }

  /// Of more than five versions the oldest go, but never `keeping`. Gives the last that went.
  std::optional<uint32_t> drop_too_many(const std::string& path, std::optional<uint32_t> keeping) {
    std::optional<uint32_t> last;
    std::vector<BackupEntry>& versions = list[path];
    while (versions.size() > kMaxVersions) {
      const auto oldest =
          std::ranges::find_if(versions, [&](const BackupEntry& entry) { return entry.version != keeping; });
      if (oldest == versions.end()) break;
      size -= oldest->size_bytes;
      dropped.push_back(oldest->backup_path);
      last = oldest->version;
      versions.erase(oldest);
    }
    return last;
  }

  /// A copy gets its place once its content would outlast a power cut: an older list may still name that
  /// place. Then the new names have to last, too.
  Result<> put_in_place() {
    if (copies.empty()) return {};
    const bool is_one = copies.size() == 1;
    const fs::path folder = copies.front().now.parent_path();
    if (is_one) TRY(files::flush(TRY(files::open_regular(copies.front().now))));
    else TRY(files::flush_disk_of(folder));
    for (Copy& copy : copies) {
      TRY(files::rename_new(copy.now, copy.entry.backup_path));
      copy.now = copy.entry.backup_path;
    }
    if (!is_one) return files::flush_disk_of(folder);
    TRY(files::flush_folder(copies.front().now.parent_path()));
    return files::flush_folder(folder);
  }

  Result<> make() {
    if (copies.empty() && dropped.empty()) return {};
    TRY(explain(kBackingUp, put_in_place()));
    TRY(explain(kBackingUp, kept->index.write(list)));
    for (Copy& copy : copies) copy.now.clear();
    kept->list = std::move(list);
    // Only now, as the list may have failed. After a kill here they are back on it.
    for (const fs::path& copy : dropped) files::remove(copy).ignore();
    return {};
  }

  Locked<Kept>::Held kept;
  /// As it will be, with the size of all versions together.
  BackupList list;
  uint64_t size;
  std::vector<Copy> copies;
  /// Copies that the list won't name any more.
  std::vector<fs::path> dropped;
};

BackupManager::BackupManager(const fs::path& data_folder)
    : folder_(data_folder / "ransomware_backups"),
      kept_(std::make_shared<Locked<Kept>>(Kept{BackupIndex(folder_), {}})) {
  const auto kept = kept_->lock_anyway();
  kept->list = kept->index.read();
  files::remove_unfinished(folder_);
  for (const auto& [path, versions] : kept->list)
    kept->index.note_path(path);  // earlier versions of Quelvane did not
  for (const auto& note : FolderEntries(folder_)) {
    if (!note.path().filename().native().starts_with(kRestoring)) continue;
    const Result<std::string> path = files::read(note.path(), kLongestPath);
    if (!path.ok()) continue;
    const auto remove = [path = *path](const auto&) { return remove_unfinished_restore(path).ok(); };
    if (platform::look_anywhere<bool>(*path, remove, {}, 1s) == true)
      files::remove(note.path()).ignore();  // else the next start tries again
  }
}

Result<> BackupManager::check() const {
  TRY(kept_->lock());
  return {};
}

Result<BackupManager::Copy> BackupManager::read(const std::string& path, const platform::FilePlace& file,
                                                uint64_t others, const std::stop_token& given_up) const {
  TRY(check_room(others, TRY(check_file(file)).size));
  TRY(explain("Failed to create version dir", files::create_private_folder(folder_)));
  Copy copy(folder_ / (ids::uuid().substr(0, 8) + ".new"));  // for remove_unfinished()
  const Result<files::Facts> copied = make_copy(file.path(), copy.now);
  if (!copied.ok()) return explain(kBackingUp, copied.error());
  if (given_up.stop_requested()) return does_not_answer();

  const std::string name = name_of(path);
  copy.entry = {.original_path = path,
                .file_name = name.empty() ? "unknown" : name,
                .size_bytes = copied->size,
                .backed_up_at = times::rfc3339(times::now()),
                .mount = text::valid_utf8(file.mount.string())};
  if (platform::is_another_accounts(copied->owner)) copy.entry.owner = copied->owner;
  return copy;
}

Result<BackupManager::NewEntry> BackupManager::backup_keeping(const fs::path& file,
                                                              std::optional<uint32_t> keeping,
                                                              const std::stop_token& given_up) {
  const platform::FilePlace place = TRY(find_file(file));
  const std::lock_guard one_at_a_time(turn_in(place.folder));
  Copy copy = TRY(read(file, place, get_stats().total_size_bytes, given_up));
  Changes changes(TRY(kept_->lock()));
  TRY(changes.add(copy));
  const std::optional<uint32_t> removed = changes.drop_too_many(file, keeping);
  TRY(changes.make());
  return NewEntry{changes.copies.front().entry, removed};
}

uint64_t BackupManager::size_of_next_to_go(const std::string& path) const {
  const std::vector<BackupEntry> versions = get_file_versions(path);
  uint64_t size = 0;
  for (std::size_t i = 0; i + kMaxVersions <= versions.size(); ++i) size += versions[i].size_bytes;
  return size;
}

std::optional<uint32_t> BackupManager::make_room(const std::string& path, uint32_t keeping) {
  Changes changes(kept_->lock_anyway());
  const std::optional<uint32_t> removed = changes.drop_too_many(path, keeping);
  const Result<> made = changes.make();
  if (made.ok()) return removed;
  logging::warn("A version too many stays: {}", made.error().message);
  return std::nullopt;
}

Result<std::vector<BackupEntry>> BackupManager::backup_directory(const fs::path& folder,
                                                                 const std::stop_token& stop) {
  // The list is written once for so much.
  constexpr std::size_t kMostFiles = 500;
  constexpr uint64_t kManyBytes = kMostBytes / 4;
  const std::vector<fs::path> files = TRY(files_in(folder));
  std::vector<BackupEntry> done;
  for (auto file = files.begin(); file != files.end();) {
    std::unique_lock<std::mutex> one_at_a_time;
    std::vector<Copy> copies;
    uint64_t all = get_stats().total_size_bytes;  // as it will be with these copies
    for (uint64_t size = 0; file != files.end() && copies.size() < kMostFiles && size < kManyBytes; ++file) {
      const Result<platform::FilePlace> place = find_file(*file);
      if (place.ok() && !one_at_a_time) one_at_a_time = std::unique_lock(turn_in(place->folder));
      Result<Copy> copy = place.ok() ? read(*file, *place, all, stop) : place.error();
      if (stop.stop_requested()) return done;
      if (!copy.ok()) {
        warn_of_skipped(*file, copy.error());
        continue;
      }
      size += copy->entry.size_bytes;
      all += copy->entry.size_bytes - size_of_next_to_go(*file);
      copies.push_back(*std::move(copy));
    }
    Changes changes(TRY(kept_->lock()));
    for (Copy& copy : copies) {
      const std::string path = copy.entry.original_path;
      const Result<> added = changes.add(copy);
      if (added.ok()) changes.drop_too_many(path, {});
      else warn_of_skipped(path, added.error());
    }
    const Result<> made = changes.make();
    for (const Copy& copy : changes.copies) {
      if (made.ok()) done.push_back(copy.entry);
      else warn_of_skipped(copy.entry.original_path, made.error());
    }
  }
  return done;
}

Result<RestoreOutcome> BackupManager::restore(const std::string& path, std::optional<uint32_t> version,
                                              bool keep_current, const std::stop_token& given_up) {
  const std::vector<BackupEntry> versions = get_file_versions(path);
  if (versions.empty()) return no_backup();
  const auto chosen =
      version ? std::ranges::find(versions, *version, &BackupEntry::version) : std::prev(versions.end());
  if (chosen == versions.end()) return no_version(*version);
  const Result<OpenFile> found = files::open_regular(chosen->backup_path, files::Links::Refuse);
  if (!found.ok()) return error::config("Backup file is missing");
  // An older version may be from before its folder was encrypted, or moved to another drive.
  const auto newest =
      std::find_if(versions.rbegin(), versions.rend(), [](const auto& entry) { return entry.mount; });

  platform::FileRights rights = TRY(platform::rights_of(*found));
  if (chosen->owner) rights.owner = chosen->owner;
  const Restore restore{
      .version = chosen->version,
      .find_held = [&](const platform::FilePlace& now) -> Result<std::optional<uint32_t>> {
        const auto is_held = [&](const BackupEntry& entry) {
          return same_contents(now.path(), entry.backup_path).value_or(false);
        };
        if (is_held(*chosen)) return std::optional(chosen->version);
        // Since the person chose, others may have come, and gone.
        const std::vector<BackupEntry> now_kept = get_file_versions(path);
        const auto held = std::ranges::find_if(now_kept, is_held);
        return held == now_kept.end() ? std::nullopt : std::optional(held->version);
      },
      .keep = [&](const platform::FilePlace& now) -> Result<NewVersion> {
        Copy copy = TRY(read(path, now, get_stats().total_size_bytes, given_up));
        Changes changes(TRY(kept_->lock()));
        TRY(changes.add(copy));
        TRY(changes.make());
        return NewVersion{.version = changes.copies.front().entry.version};
      },
      .take_back = [&](uint32_t kept) { delete_backup(path, kept).ignore(); },  // else there is one more
      .write = [&](const OpenFile& target) { return write_version(*found, target); },
      .rights = std::move(rights),
      .mount = newest == versions.rend() ? std::nullopt : newest->mount,
      .given_up = given_up};
  const fs::path note = folder_ / fmt::format("{} {}.txt", kRestoring, ids::uuid().substr(0, 8));
  files::replace(note, path).ignore();  // else the file's next restore removes what a crash left
  Result<RestoreOutcome> restored = restore_over(path, restore, keep_current);
  files::remove(note).ignore();
  RestoreOutcome outcome = TRY(std::move(restored));
  // Only now, as what is in its place may still have been refused.
  if (outcome.kept_new && !outcome.could_not_keep) outcome.removed = make_room(path, chosen->version);
  return outcome;
}

Result<> BackupManager::delete_backup(const std::string& path, uint32_t version) {
  const auto kept = TRY(kept_->lock());
  const auto known = kept->list.find(path);
  if (known == kept->list.end()) return no_backup();
  std::vector<BackupEntry>& versions = known->second;
  const auto entry = std::ranges::find(versions, version, &BackupEntry::version);
  if (entry == versions.end()) return no_version(version);
  if (versions.size() == 1) kept->index.forget_path(*entry);
  TRY(explain("Failed to delete backup", files::remove(entry->backup_path)));
  // After a power cut it would be there again, and back on the list.
  files::flush_folder(fs::path(entry->backup_path).parent_path()).ignore();  // not every disk can do this
  versions.erase(entry);
  if (versions.empty()) kept->list.erase(known);
  // Where this fails, the next start sees that the copy is gone.
  const Result<> written = kept->index.write(kept->list);
  if (!written.ok()) logging::warn("The list of backups is not up to date: {}", written.error().message);
  return {};
}

std::vector<BackupEntry> BackupManager::get_file_versions(const std::string& path) const {
  const auto kept = kept_->lock_anyway();
  const auto known = kept->list.find(path);
  return known == kept->list.end() ? std::vector<BackupEntry>() : known->second;
}

std::vector<BackupEntry> BackupManager::all_versions() const {
  const auto kept = kept_->lock_anyway();
  std::vector<BackupEntry> all;
  for (const auto& [path, versions] : kept->list) all.insert(all.end(), versions.begin(), versions.end());
  return all;
}

BackupStats BackupManager::get_stats() const {
  const auto kept = kept_->lock_anyway();
  BackupStats stats{
      .total_files = kept->list.size(), .total_size_bytes = total_size(kept->list), .backup_dir = folder_};
  for (const auto& [path, versions] : kept->list) stats.total_versions += versions.size();
  return stats;
}

}  // namespace backups
