#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"
#include "base/record.h"

namespace quarantine {

/// What is kept beside the sealed content of a quarantined file.
struct VaultMeta {
  std::string original_path;
  uint64_t original_size = 0;
  std::vector<uint8_t> nonce;
  /// SHA-256 of the sealed content.
  std::string encrypted_hash;
  /// In Base64, and only for a path that is no valid text.
  std::optional<std::string> original_path_bytes;
  std::optional<uint32_t> original_mode;
  /// RFC 3339.
  std::optional<std::string> original_modified;
  std::optional<std::string> original_sha256;
  std::optional<uint32_t> original_owner;
  std::optional<uint32_t> original_group;
  /// The access list and the person's marks, each in Base64, and its name, too, where that is no plain text.
  std::optional<std::map<std::string, std::string>> original_attributes;
  /// Where that was mounted on which the file lay, as valid text.
  std::optional<std::string> original_mount;
  std::optional<std::string> threat_name;
  std::optional<std::string> threat_severity;

  static constexpr auto fields = record::fields(
      record::field("original_path", &VaultMeta::original_path),
      record::field("original_size", &VaultMeta::original_size), record::field("nonce", &VaultMeta::nonce),
      record::field("encrypted_hash", &VaultMeta::encrypted_hash),
      record::left_out("original_path_bytes", &VaultMeta::original_path_bytes),
      record::left_out("original_mode", &VaultMeta::original_mode),
      record::left_out("original_modified", &VaultMeta::original_modified),
      record::left_out("original_sha256", &VaultMeta::original_sha256),
      record::left_out("original_owner", &VaultMeta::original_owner),
      record::left_out("original_group", &VaultMeta::original_group),
      record::left_out("original_attributes", &VaultMeta::original_attributes),
      record::left_out("original_mount", &VaultMeta::original_mount),
      record::left_out("threat_name", &VaultMeta::threat_name),
      record::left_out("threat_severity", &VaultMeta::threat_severity));
};

/// The files of one quarantined item. The sealed content gets its name last and loses it first: while it has
/// it, the item is whole.
class VaultItem {
 public:
  /// Fails for an id that could name any other file.
  static Result<VaultItem> of(const std::filesystem::path& folder, std::string_view id);

  /// Fails when the system doesn't tell.
  Result<bool> is_there() const;
  bool exists() const { return is_there().value_or(false); }

  /// A new item: its content is written into the file that begin() gives, then finish() flushes all and makes
  /// it an item. One that doesn't get so far is for remove().
  Result<OpenFile> begin() const;
  Result<> finish(const OpenFile& content, const VaultMeta& meta) const;

  Result<VaultMeta> meta() const;
  Result<OpenFile> content() const;

  /// Removes everything of it, also what is unfinished. Missing files are no failure.
  Result<> remove() const;

  const std::filesystem::path& content_path() const { return content_; }

 private:
  VaultItem(const std::filesystem::path& folder, const std::string& id);

  std::filesystem::path content_, meta_, new_content_, new_meta_;
};

/// The ids of the whole items in the vault's folder.
std::vector<std::string> item_ids(const std::filesystem::path& folder);

/// Removes what broken attempts left in the vault's folder; sealed content is never among it. Nobody may
/// change the folder meanwhile but for the items that are arriving.
void remove_unfinished_items(const std::filesystem::path& folder,
                             const std::set<std::string, std::less<>>& arriving);

}  // namespace quarantine
