/*
 * Keeps the list of backups in one JSON file and squares it with the copies on the disk when it is
 * read. A copy's place follows from the original path and the version alone, so read() can work
 * out each place anew, drop entries whose copy is gone and take in copies that the list misses. A
 * hash can't be turned back into a path, so a note beside the copies holds it.
 */
#include "backups/backup_index.h"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <set>
#include <utility>

#include "backups/original_file.h"
#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"

namespace backups {

namespace {

constexpr uint64_t kLargestList = 256 * 1024 * 1024;

/// FNV-1a: copies made earlier lie in folders with these names.
uint64_t hash_of(std::string_view text) {
  // The cast matters where char is signed: bytes from 0x80 up would be sign-extended, and paths
  // with such letters would get other folders.
  uint64_t hash = 0xcbf29ce484222325;
  for (const char byte : text) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x100000001b3;
  return hash;
}

/// Of a file that is called as place_of() calls copies.
std::optional<uint32_t> version_of(const std::filesystem::path& copy) {
  const std::string name = copy.filename();
  const std::size_t end = name.find('_');
  if (!name.starts_with('v') || end == std::string::npos) return std::nullopt;
  // For "v12_a_b.txt" the first underscore is at 3, so the two characters from 1 on are read,
  // "12". A number above 4294967295 is refused, not cut down to another version.
  const auto version = text::parse_count(std::string_view(name).substr(1, end - 1));
  if (!version || !std::in_range<uint32_t>(*version)) return std::nullopt;
  return static_cast<uint32_t>(*version);
}

/// Each has the copies of one file.
std::vector<std::filesystem::path> folders_in(const std::filesystem::path& all) {
  std::vector<std::filesystem::path> folders;
  for (const auto& folder : FolderEntries(all)) {
    std::error_code unknown;
    // symlink_status() does not follow links, so a link to a folder is left out, as is an entry
    // whose kind can't be found out.
    if (std::filesystem::is_directory(folder.symlink_status(unknown))) folders.push_back(folder.path());
  }
  return folders;
}

/// Every copy that the list doesn't name.
std::vector<std::filesystem::path> unlisted_copies(const std::filesystem::path& all, const BackupList& list) {
  // Whole paths are compared, so the list's places must already come from place_of(); otherwise
  // listed copies would be added a second time.
  std::set<std::filesystem::path> listed;
  for (const auto& [path, versions] : list)
    for (const BackupEntry& entry : versions) listed.insert(entry.backup_path);
  std::vector<std::filesystem::path> copies;
  for (const std::filesystem::path& folder : folders_in(all))
    for (const auto& copy : FolderEntries(folder))
      if (version_of(copy.path()) && !listed.contains(copy.path())) copies.push_back(copy.path());
  return copies;
}

Result<BackupList> read_list(const std::filesystem::path& file) {
  return record::read<BackupList>(TRY(files::read(file, kLargestList)));
}

}  // namespace

BackupIndex::BackupIndex(std::filesystem::path folder)
    : folder_(std::move(folder)), file_(folder_ / "backup_index.json") {}

std::filesystem::path BackupIndex::place_of(const std::string& original_path, uint32_t version) const {
  constexpr std::size_t kLongestName = 240;  // disks take 255 bytes, with the version before it
  // The longest prefix, "v4294967295_", has 12 bytes and makes 252 with these 240. The cut may
  // split a character, so valid_utf8() comes after it.
  const std::string name = name_of(original_path).substr(0, kLongestName);
  return folder_ / fmt::format("{:x}", hash_of(original_path)) /
         fmt::format("v{}_{}", version, name.empty() ? "unknown" : text::valid_utf8(name));
}

BackupList BackupIndex::read() const {
  Result<BackupList> found = read_list(file_);
  if (!found.ok() && !files::is_gone(found.error())) {
    logging::warn("The list of backups can't be read: {}", found.error().message);
    // The first one may name copies from before they told themselves whose they are.
    files::rename_new(file_, folder_ / "backup_index (unreadable).json").ignore();
  }
  BackupList list = std::move(found).value_or({});
  for (auto& [path, versions] : list) {
    for (BackupEntry& entry : versions) {
      // What the list says of places is not trusted: deleting a version would delete any file.
      entry.original_path = path;
      entry.backup_path = place_of(path, entry.version);
    }
    // Only a copy that is surely gone loses its entry; one that can't be looked at for another
    // reason stays listed.
    std::erase_if(versions, [](const BackupEntry& entry) {
      const auto copy = files::facts(entry.backup_path, files::Links::Refuse);
      return !copy.ok() && files::is_gone(copy.error());
    });
  }
  // BackupManager takes back() of a listed file's versions, so no empty ones may stay.
  std::erase_if(list, [](const auto& file) { return file.second.empty(); });
  add_unlisted(list);
  return list;
}

void BackupIndex::add_unlisted(BackupList& list) const {
  for (const std::filesystem::path& copy : unlisted_copies(folder_, list)) {
    const uint32_t version = version_of(copy).value();
    const Result<std::string> path = files::read(copy.parent_path() / kPathNote, kLongestPath);
    const Result<files::Facts> facts = files::facts(copy, files::Links::Refuse);
    // The noted path has to lead back to this very copy. A note that was cut short hashes to
    // another folder, and its copy is passed over.
    if (!path.ok() || !facts.ok() || place_of(*path, version) != copy) continue;
    list[*path].push_back({.original_path = *path,
                           .backup_path = copy,
                           .file_name = name_of(*path),
                           .size_bytes = facts->size,
                           .backed_up_at = times::rfc3339(facts->modified),
                           .version = version});
  }
  // Found copies were put at the end. With 2 and 4 listed and 3 found, the order would be 2, 4, 3,
  // and a restore of the newest would bring back 3.
  for (auto& [path, versions] : list) std::ranges::sort(versions, {}, &BackupEntry::version);
}

void BackupIndex::note_path(const std::string& original_path) const {
  // Any version would do here, as all copies of a file share the folder.
  const std::filesystem::path note = place_of(original_path, 1).parent_path() / kPathNote;
  const Result<std::string> there = files::read(note, kLongestPath);
  if (there.ok() && *there == original_path) return;
  files::remove(note).ignore();  // a crash cut it off, or left zeros in place of the text
  const Result<OpenFile> file = files::create_new(note);
  if (file.ok() && !files::write_all(*file, original_path).ok()) files::remove(note).ignore();
}

void BackupIndex::forget_path(const BackupEntry& last) const {
  const std::filesystem::path copy = last.backup_path;
  FolderEntries entries(copy.parent_path());
  for (const auto& entry : entries)
    if (version_of(entry.path()) && entry.path() != copy) return;  // it came back since the start
  // A listing that broke off may have missed another copy, so the note then stays.
  if (entries.listed().ok()) files::remove(copy.parent_path() / kPathNote).ignore();
}

Result<> BackupIndex::write(const BackupList& list) const {
  return files::replace(file_, json::write_indented(record::to_json(list)));
}

}  // namespace backups
