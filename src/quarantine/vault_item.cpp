/*
 * Keeps each item as two files, `<id>.vault` with the sealed content and `<id>.meta` with its
 * record. Both are written under names that end in `.new`; finish() takes the handle that begin()
 * gave and renames the record first, the content last. So content under its last name marks a
 * whole item, and listing and cleaning go by that.
 */
#include "quarantine/vault_item.h"

#include <algorithm>

#include "base/folder_entries.h"
#include "base/text.h"
#include "quarantine/vault_failure.h"

namespace quarantine {

namespace {

constexpr std::size_t kLongestId = 64;
/// Room for the longest path, however it is written.
constexpr uint64_t kLargestMeta = 256 * 1024;
constexpr std::string_view kContentFailed = "Failed to write vault file";
constexpr std::string_view kMetaFailed = "Failed to write meta file";

// Without dots and slashes an id can't lead out of the folder, and it ends at the first dot of a
// file's name, which remove_unfinished_items() relies on.
bool is_item_id(std::string_view id) {
  return !id.empty() && id.size() <= kLongestId &&
         std::ranges::all_of(id, [](char c) { return text::is_ascii_letter_or_digit(c) || c == '-'; });
}

/// Fails when the system doesn't tell.
Result<bool> stands_there(const std::filesystem::path& content) {
  const Result<files::Facts> facts = files::facts(content, files::Links::Refuse);
  // True when it is there, false when it surely is gone. Any other failure is passed on, so that
  // nobody takes it for a no.
  if (facts.ok() || files::is_gone(facts.error())) return facts.ok();
  return facts.error();
}

}  // namespace

VaultItem::VaultItem(const std::filesystem::path& folder, const std::string& id)
    : content_(folder / (id + ".vault")),
      meta_(folder / (id + ".meta")),
      new_content_(folder / (id + ".vault.new")),
      new_meta_(folder / (id + ".meta.new")) {}

Result<VaultItem> VaultItem::of(const std::filesystem::path& folder, std::string_view id) {
  if (!is_item_id(id)) return error::quarantine("That is not a quarantine item's id.");
  return VaultItem(folder, std::string(id));
}

Result<bool> VaultItem::is_there() const { return stands_there(content_); }

Result<OpenFile> VaultItem::begin() const { return or_tell(kContentFailed, files::create_new(new_content_)); }

Result<> VaultItem::finish(const OpenFile& content, const VaultMeta& meta) const {
  // Flushed before the renaming, or a power cut could leave a last name on content that never
  // reached the disk.
  TRY(or_tell(kContentFailed, files::flush(content)));
  TRY(or_tell(kMetaFailed, files::write_new(new_meta_, record::write(meta))));
  // A crash after this line leaves `.meta` beside `.vault.new`, and the cleaning removes both.
  TRY(or_tell(kMetaFailed, files::rename(new_meta_, meta_)));
  TRY(or_tell(kContentFailed, files::rename(new_content_, content_)));
  // Makes the new names last. The source may be removed only after this.
  return or_tell(kContentFailed, files::flush_folder(content_.parent_path()));
}

Result<VaultMeta> VaultItem::meta() const {
  if (!exists()) return error::quarantine("Vault file not found");
  if (!files::exists(meta_)) return error::quarantine("Vault metadata not found");
  const std::string written = TRY(or_tell("Failed to read meta", files::read(meta_, kLargestMeta)));
  return or_tell("Failed to parse meta", record::read<VaultMeta>(written));
}

Result<OpenFile> VaultItem::content() const {
  return or_tell("Failed to read vault file", files::open_regular(content_, files::Links::Refuse));
}

Result<> VaultItem::remove() const {
  // Content first: if that fails, the record is still there and the item can be opened. If a later
  // step fails, a lone record stays, which the cleaning finds.
  TRY(or_tell("Failed to delete vault file", files::remove(content_)));
  TRY(or_tell("Failed to delete meta file", files::remove(meta_)));
  TRY(or_tell("Failed to delete vault file", files::remove(new_content_)));
  return or_tell("Failed to delete meta file", files::remove(new_meta_));
}

std::vector<std::string> item_ids(const std::filesystem::path& folder) {
  std::vector<std::string> ids;
  for (const auto& entry : FolderEntries(folder)) {
    const std::string id = entry.path().stem();
    // `a1.vault` gives `a1`, while `a1.vault.new` has the extension `.new` and isn't listed.
    if (entry.path().extension() == ".vault" && is_item_id(id)) ids.push_back(id);
  }
  return ids;
}

void remove_unfinished_items(const std::filesystem::path& folder,
                             const std::set<std::string, std::less<>>& arriving) {
  // Gathered first and removed after the walk, so the folder doesn't change while it is read.
  std::vector<std::filesystem::path> unfinished;
  for (const auto& entry : FolderEntries(folder)) {
    std::filesystem::path content = entry.path();
    const std::string name = content.filename();
    // For `a1.vault.new` this looks up `a1`, so the files of an item on its way in stay.
    if (arriving.contains(name.substr(0, name.find('.')))) continue;
    const std::filesystem::path kind = content.extension();
    content.replace_extension(".vault");
    // Content never opens again without its metadata, so these go only when the content surely is gone.
    const bool is_alone = kind == ".meta" && !stands_there(content).value_or(true);
    if (kind == ".new" || is_alone) unfinished.push_back(entry.path());
  }
  for (const std::filesystem::path& file : unfinished) files::remove(file).ignore();
}

}  // namespace quarantine
