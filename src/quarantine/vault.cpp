/*
 * Encrypts files into a vault folder, reads them back and removes them. On the way in, `expect`
 * reserves the id, `seal` writes content and record, and only then does the source leave its
 * place; the id is given back whether that worked or not. On the way out the record comes first,
 * as it holds the nonce and digest that decryption needs. The lock on `arriving_` guards the
 * reserved ids, the making of the key and the removal of items, but isn't held during the long
 * sealing.
 */
#include "quarantine/vault.h"

#include <algorithm>
#include <chrono>

#include "base/base64.h"
#include "base/folder_entries.h"
#include "base/hasher.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/mounts.h"
#include "quarantine/places.h"
#include "quarantine/vault_content.h"
#include "quarantine/vault_failure.h"
#include "quarantine/vault_item.h"
#include "quarantine/vault_key.h"

namespace quarantine {

namespace {

using std::chrono::steady_clock;

constexpr std::string_view kReadingSource = "Failed to read file for quarantine";

/// More than usual programs leave there. What is larger stays out of the record.
constexpr std::size_t kMostAttributes = 64 * 1024;

// A name that is no plain text is kept in Base64, which has no dot; every other name has one. So no name
// grows much, and the record stays small enough to be read.
std::string kept_name(const std::string& name) {
  const auto is_control = [](unsigned char c) { return c < 0x20; };
  const bool is_plain = text::is_valid_utf8(name) && std::ranges::none_of(name, is_control);
  return is_plain ? name : base64::encode(name);
}
// Undoes kept_name(): `user.note` has a dot and stays, a name without one is decoded. What proves
// to be no Base64 is given back as it stands.
std::string own_name(const std::string& kept) {
  const bool is_text = kept.find('.') != std::string::npos;
  return is_text ? kept : base64::decode(kept).value_or(kept);
}

void note_rights(const platform::FileRights& rights, VaultMeta& meta) {
  meta.original_mode = rights.mode;
  meta.original_owner = rights.owner;
  meta.original_group = rights.group;
  std::size_t size = 0;
  for (const auto& [name, value] : rights.attributes) {
    // One that doesn't fit is passed over, and smaller ones may still follow: after 60000 bytes,
    // 10000 more exceed the 65536, but 5000 don't. Base64 adds about a third to that in the
    // record.
    if (size + name.size() + value.size() > kMostAttributes) continue;
    size += name.size() + value.size();
    if (!meta.original_attributes) meta.original_attributes.emplace();
    meta.original_attributes->emplace(kept_name(name), base64::encode(value));
  }
}

std::optional<platform::FileRights> rights_in(const VaultMeta& meta) {
  if (!meta.original_mode) return std::nullopt;
  platform::FileRights rights{
      .owner = meta.original_owner, .group = meta.original_group, .mode = *meta.original_mode};
  if (!meta.original_attributes) return rights;
  for (const auto& [name, value] : *meta.original_attributes) {
    if (auto bytes = base64::decode(value)) rights.attributes.emplace(own_name(name), *std::move(bytes));
  }
  return rights;
}

Result<VaultMeta> meta_of(const OpenFile& source, const SourceFile& file, const files::Facts& facts,
                          const std::optional<FoundThreat>& threat, const cipher::Nonce& nonce,
                          const vault_content::Digests& digests) {
  const std::filesystem::path& path = file.way_back;
  VaultMeta meta{.original_path = text::valid_utf8(path.string()),
                 .original_size = facts.size,
                 .encrypted_hash = digests.sealed,
                 .original_modified = times::rfc3339(facts.modified),
                 .original_sha256 = digests.plain,
                 .original_mount = file.mount};
  for (const std::byte byte : nonce) meta.nonce.push_back(std::to_integer<uint8_t>(byte));
  // The text form differs when the path is no valid UTF-8. Only then are the true bytes kept too,
  // and describe() prefers them.
  if (meta.original_path != path.string()) meta.original_path_bytes = base64::encode(path.string());
  if (threat) {
    meta.threat_name = threat->name;
    meta.threat_severity = threat->severity;
  }
  // Asked of the open file, not of its path, which may lead to another file by now.
  note_rights(TRY(platform::rights_of(source)), meta);
  return meta;
}

/// Seals the content of `source` as a new item.
Result<> seal(const OpenFile& source, const files::Facts& facts, const SourceFile& file,
              const VaultItem& item, const cipher::Key& key, std::optional<std::string_view> sha256,
              const std::optional<FoundThreat>& threat) {
  // Items share the vault's key, so each gets a nonce of its own.
  const cipher::Nonce nonce = cipher::random_nonce();
  const OpenFile content = TRY(item.begin());
  const vault_content::Digests digests = TRY(vault_content::seal(source, facts.size, content, key, nonce));
  // This is the digest of the very bytes that were encrypted, so a change during the reading shows
  // too. The item hasn't got its last names yet, and take_in() clears away what was written.
  if (sha256 && digests.plain != *sha256) return has_changed();
  return item.finish(content, TRY(meta_of(source, file, facts, threat, nonce, digests)));
}

}  // namespace

QuarantineVault::QuarantineVault(const std::filesystem::path& data_folder)
    : folder_(data_folder / "quarantine_vault"), key_file_(data_folder / ".vault_key") {}

void QuarantineVault::tidy() {
  // Held until the cleaning ends, so no id can be reserved meanwhile whose new files would pass
  // for leftovers.
  const auto arriving = arriving_.lock_anyway();
  remove_unfinished_items(folder_, *arriving);
}

Result<uint64_t> QuarantineVault::quarantine_file(const std::filesystem::path& path, std::string_view id) {
  return take_in(TRY(or_tell(kReadingSource, SourceFile::hold(path))), id, std::nullopt, std::nullopt,
                 std::numeric_limits<uint64_t>::max(), {});
}

Result<uint64_t> QuarantineVault::quarantine_verified(const SourceFile& file, std::string_view id,
                                                      std::string_view sha256,
                                                      const std::optional<FoundThreat>& threat,
                                                      uint64_t largest, const std::stop_token& given_up) {
  // A file that can't be looked at gives empty facts. If both looks fail they are equal, and there
  // is no second try.
  const auto look = [&] { return files::facts(file.place(), files::Links::Refuse).value_or({}); };
  const files::Facts before = look();
  Result<uint64_t> taken = take_in(file, id, sha256, threat, largest, given_up);
  if (taken.ok()) return taken;
  // Browsers set the rights of a file when it has its last name, which doesn't make it another one.
  const files::Facts now = look();
  const bool only_rights_changed = now != before && now.identity == before.identity &&
                                   now.size == before.size && now.modified == before.modified;
  // The second try compares the SHA-256 again, and its failure is final.
  return only_rights_changed ? take_in(file, id, sha256, threat, largest, given_up) : taken;
}

uint64_t QuarantineVault::size(uint64_t largest) const {
  uint64_t size = 0;
  for (const auto& entry : FolderEntries(folder_)) {
    const files::Facts facts = files::facts(entry.path()).value_or({});
    // The limit applies to the length, but the sum takes the larger of length and space on disk:
    // 100 bytes in a block of 4096 count as 4096.
    if (facts.size <= largest) size += std::max(facts.size, facts.on_disk.bytes);
  }
  return size;
}

uint64_t QuarantineVault::room() const { return room_at(folder_); }

bool QuarantineVault::shares_disk_with(const std::filesystem::path& file) const {
  return platform::mount_point_of(file) == platform::mount_point_of(folder_);
}

// Checks and reserves under one lock, so of two callers with the same id only one gets through.
// The reservation comes last: a failure here leaves nothing to give back, but after success
// take_in() must erase the id.
Result<cipher::Key> QuarantineVault::expect(const VaultItem& item, std::string_view id) {
  const auto arriving = arriving_.lock_anyway();
  if (item.exists() || arriving->contains(id))
    return error::quarantine("Another file is in quarantine under this id.");
  // Under the lock, so that two first items can't each make a key, nor remove_if_empty() delete it
  // before the id is reserved.
  const cipher::Key key = TRY(vault_key::read_or_make(key_file_));
  TRY(or_tell("Failed to create vault dir", files::create_private_folder(folder_)));
  // The new folder itself must outlast a power cut, or an item could vanish with it after the
  // original is gone.
  TRY(or_tell("Failed to create vault dir", files::flush_folder(folder_.parent_path())));
  arriving->emplace(id);
  return key;
}

Result<uint64_t> QuarantineVault::take_in(const SourceFile& file, std::string_view id,
                                          std::optional<std::string_view> sha256,
                                          const std::optional<FoundThreat>& threat, uint64_t largest,
                                          const std::stop_token& given_up) {
  const VaultItem item = TRY(VaultItem::of(folder_, id));
  const OpenFile source =
      TRY(or_tell(kReadingSource, files::open_regular(file.place(), files::Links::Refuse)));
  const files::Facts as_read = TRY(or_tell(kReadingSource, files::facts(source)));
  if (as_read.size > largest) return has_changed();
  const cipher::Key key = TRY(expect(item, id));

  // No early return from here until the id is erased below, or it would stay reserved as long as
  // this vault object lives.
  Result<> moved = seal(source, as_read, file, item, key, sha256, threat);
  // The last moment to give up: once the removal has begun, nobody asks again.
  if (moved.ok() && given_up.stop_requested()) moved = does_not_answer();
  bool may_have_left = false;
  if (moved.ok()) {
    const std::filesystem::path meanwhile = file.path_while_taken(id);
    note_restored(meanwhile);
    moved = file.remove(id, as_read);
    // When the disk broke off, the original may be gone and the sealed item the only copy. So it
    // is kept, although the call fails.
    may_have_left = !moved.ok() && files::is_cut_off(moved.error());
    forget_restored(meanwhile);
  }
  // One lock for both steps, so nobody reserves the id while the files of the failed attempt are
  // being removed.
  const auto arriving = arriving_.lock_anyway();
  if (!moved.ok() && !may_have_left) item.remove().ignore();
  arriving->erase(std::string(id));
  TRY(moved);
  logging::info("File quarantined and encrypted: {} -> {}", file.path.string(), item.content_path().string());
  return as_read.size;
}

Result<bool> QuarantineVault::holds(std::string_view id) const {
  // An id of the wrong form can't have an item, which is a plain no. Only a failed look at the
  // disk is an error.
  const Result<VaultItem> item = VaultItem::of(folder_, id);
  return item.ok() ? or_tell("Failed to look into the vault", item->is_there()) : false;
}

std::vector<std::string> QuarantineVault::ids() const { return item_ids(folder_); }

Result<QuarantinedFile> QuarantineVault::describe(std::string_view id) const {
  const VaultItem item = TRY(VaultItem::of(folder_, id));
  const VaultMeta meta = TRY(item.meta());
  QuarantinedFile file{.path = meta.original_path,
                       .size = meta.original_size,
                       .rights = rights_in(meta),
                       .sha256 = meta.original_sha256,
                       .mount = meta.original_mount};
  if (meta.original_path_bytes)
    file.path = base64::decode(*meta.original_path_bytes).value_or(meta.original_path);
  if (meta.original_modified) file.modified = times::parse_rfc3339(*meta.original_modified);
  if (meta.threat_name) file.threat = {*meta.threat_name, meta.threat_severity.value_or("high")};
  file.sealed_at = files::facts(item.content_path()).value_or({}).modified;
  return file;
}

Result<std::string> QuarantineVault::open_item(std::string_view id, const OpenFile& target) const {
  const VaultItem item = TRY(VaultItem::of(folder_, id));
  const VaultMeta meta = TRY(item.meta());
  const std::vector<cipher::Key> keys = TRY(vault_key::read_all(key_file_));
  const auto nonce = cipher::from_bytes<cipher::Nonce>(meta.nonce);
  if (!nonce) return error::quarantine("Invalid nonce in metadata");
  // A wrong key shows only at the end, when the tag doesn't verify; the result is empty then, and
  // the next key has its turn. Altered bytes fail their digest whatever the key, so that error
  // ends the search at once.
  for (const cipher::Key& key : keys) {
    // Opened anew for each key, since the round before read it to its end. The target still holds
    // what the wrong key made of it, and is cleared.
    const OpenFile content = TRY(item.content());
    TRY(files::clear(target));
    auto sha256 = TRY(vault_content::open(content, meta.encrypted_hash, target, key, *nonce));
    if (sha256) return *std::move(sha256);
  }
  return error::quarantine("Decryption failed: the key or the nonce is another one");
}

void QuarantineVault::note_restored(const std::filesystem::path& path) {
  // The steady clock keeps the time limit right when somebody sets the system's clock.
  restored_.lock_anyway()->add(path, steady_clock::now());
}

void QuarantineVault::forget_restored(const std::filesystem::path& path) {
  restored_.lock_anyway()->remove(path);
}

bool QuarantineVault::take_restored(const std::filesystem::path& path) {
  return restored_.lock_anyway()->has(path, steady_clock::now());
}

void QuarantineVault::finish_restore(std::string_view id, const std::filesystem::path& path) {
  const Result<> removed = remove_item(id);
  if (!removed.ok()) logging::warn("The sealed copy of a restored file stays: {}", removed.error().message);
  logging::info("File restored from vault: {}", path.string());
}

Result<> QuarantineVault::delete_file(std::string_view id) {
  TRY(remove_item(id));
  logging::info("Vault file permanently deleted: {}", id);
  return {};
}

Result<> QuarantineVault::remove_item(std::string_view id) {
  const VaultItem item = TRY(VaultItem::of(folder_, id));
  // Only the lock matters here, not the set: expect() must not find the content gone and give the
  // id away while the record is still to be deleted.
  const auto nothing_else = arriving_.lock_anyway();
  TRY(item.remove());
  // The store forgets it next, and would list it again if a power cut brought it back.
  files::flush_folder(folder_).ignore();
  return {};
}

Result<QuarantineVault::HandOver> QuarantineVault::hand_over() {
  const auto nothing_else = arriving_.lock_anyway();
  const cipher::Key key = TRY(vault_key::read_or_make(key_file_));
  return HandOver{.folder = folder_.string(), .key = hasher::hex_lower(cipher::bytes_of(key))};
}

bool QuarantineVault::remove_if_empty() {
  const auto arriving = arriving_.lock_anyway();
  // An id is reserved before its first file exists, so an empty folder alone doesn't prove that
  // nobody needs the key.
  if (!arriving->empty()) return false;
  remove_unfinished_items(folder_, {});
  std::error_code failure;
  const bool is_empty = std::filesystem::is_empty(folder_, failure);
  // A missing folder counts as empty, so that a key left alone still goes.
  const bool is_missing = failure == std::errc::no_such_file_or_directory;
  if (failure && !is_missing) {
    logging::warn("Could not read the vault folder: {}", failure.message());
    return false;
  }
  if (!is_missing && !is_empty) return false;
  // This fails if the folder got an entry since the look above. The key goes after it, so that no
  // item is left without its key.
  std::filesystem::remove(folder_, failure);
  if (failure) {
    logging::warn("Could not remove the empty vault folder: {}", failure.message());
    return false;
  }
  const Result<> removed = files::remove(key_file_);
  if (!removed.ok()) logging::warn("Could not remove the vault key: {}", removed.error().message);
  return removed.ok();
}

}  // namespace quarantine
