#include "backups/backup_index.h"

#include <fmt/format.h>
#include <set>

#include "backups/original_file.h"
#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"

namespace backups {

namespace {

constexpr std::string_view kSetAside = "backup_index (unreadable ";
constexpr uint64_t kLargestList = 256 * 1024 * 1024;

/// FNV-1a: copies made earlier lie in folders with these names.
uint64_t hash_of(std::string_view text) {
  uint64_t hash = 0xcbf29ce484222325;
  for (const char byte : text) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x100000001b3;
  return hash;
}

/// Whether a file is called as place_of() calls copies.
bool is_copys_name(std::string_view name) {
  const std::size_t end = name.find_first_not_of("0123456789", 1);
  return name.starts_with('v') && end != std::string_view::npos && end > 1 && name[end] == '_';
}

/// Every copy, whether a list names it or not.
std::vector<std::filesystem::path> copies_in(const std::filesystem::path& all) {
  std::vector<std::filesystem::path> copies;
  for (const auto& folder : FolderEntries(all)) {
    std::error_code unknown;
    if (!std::filesystem::is_directory(folder.symlink_status(unknown))) continue;
    for (const auto& copy : FolderEntries(folder.path()))
      if (is_copys_name(copy.path().filename().native())) copies.push_back(copy.path());
  }
  return copies;
}

Result<BackupList> read_list(const std::filesystem::path& file) {
  return record::read<BackupList>(TRY(files::read(file, kLargestList)));
}

}  // namespace

BackupIndex::BackupIndex(std::filesystem::path folder)
    : folder_(std::move(folder)), file_(folder_ / "backup_index.json") {}

bool BackupIndex::has_set_aside() const {
  for (const auto& entry : FolderEntries(folder_))
    if (entry.path().filename().native().starts_with(kSetAside)) return true;
  return false;
}

std::filesystem::path BackupIndex::place_of(const std::string& original_path, uint32_t version) const {
  constexpr std::size_t kLongestName = 240;  // disks take 255 bytes, with the version before it
  const std::string name = name_of(original_path).substr(0, kLongestName);
  return folder_ / fmt::format("{:x}", hash_of(original_path)) /
         fmt::format("v{}_{}", version, name.empty() ? "unknown" : text::valid_utf8(name));
}

BackupList BackupIndex::read() {
  Result<BackupList> found = read_list(file_);
  if (!found.ok()) {
    is_unreadable_ = !files::is_gone(found.error()) || !copies_in(folder_).empty();
    if (is_unreadable_) logging::warn("The list of backups can't be read: {}", found.error().message);
    return {};
  }
  is_there_ = true;
  for (auto& [path, versions] : *found) {
    for (BackupEntry& entry : versions) {
      // What the list says of places is not trusted: deleting a version would delete any file.
      entry.original_path = path;
      entry.backup_path = place_of(path, entry.version);
    }
    std::erase_if(versions, [](const BackupEntry& entry) {
      const auto copy = files::facts(entry.backup_path, files::Links::Refuse);
      return !copy.ok() && files::is_gone(copy.error());
    });
  }
  std::erase_if(*found, [](const auto& file) { return file.second.empty(); });
  return *std::move(found);
}

void BackupIndex::remove_unlisted(const BackupList& list) const {
  if (!is_there_ || has_set_aside()) return;
  std::set<std::filesystem::path> listed;
  for (const auto& [path, versions] : list)
    for (const BackupEntry& entry : versions) listed.insert(entry.backup_path);
  for (const std::filesystem::path& copy : copies_in(folder_))
    if (!listed.contains(copy)) files::remove(copy).ignore();  // the next start tries again
}

Result<> BackupIndex::write(const BackupList& list) {
  // For one that is gone an empty one is set aside: the next start must not take this one for all there was.
  if (is_unreadable_ && !files::exists(file_)) TRY(files::write_new(file_, ""));
  for (int number = 1; is_unreadable_; ++number) {
    const Result<> aside = files::rename_new(file_, folder_ / fmt::format("{}{}).json", kSetAside, number));
    is_unreadable_ = !aside.ok() && !files::is_gone(aside.error());
    if (is_unreadable_ && aside.error().system_error != EEXIST) return aside;
  }
  TRY(files::replace(file_, json::write_indented(record::to_json(list))));
  is_there_ = true;
  return {};
}

}  // namespace backups
