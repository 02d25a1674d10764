/*
 * Keeps each login in its own JSON file, where only the password is encrypted. Saving goes from a
 * PasswordEntry through seal and sealed_content to a file named after the id; get_entry goes back
 * through record::read and open_password. The key is looked up once, in open, and a failed lookup
 * is kept in key_ instead of being returned. So only the calls that seal or open a password fail
 * on a locked vault, while listing, counting and deleting never ask for the key.
 */
#include "password_vault/vault.h"

#include <algorithm>
#include <cerrno>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "local_secret/local_secret.h"

namespace password_vault {

namespace {

constexpr const char* kEnding = ".json";
// Holds for writing as for reading: sealed_content refuses what get_entry and list_entries would
// not read back.
constexpr uint64_t kLargestEntry = 32 * 1024 * 1024;
/// A file's name has room for 255 bytes, and a new file beside it needs a few more.
constexpr std::size_t kLongestId = 200;

/// An entry as its file holds it.
struct StoredEntry {
  std::string id;
  std::string site_name;
  std::string site_url;
  std::string username;
  // Raw bytes, as is the nonce: neither need be valid UTF-8, which JSON text must be.
  std::vector<uint8_t> encrypted_password;
  std::vector<uint8_t> nonce;
  std::string notes;
  std::string category;
  std::string created_at;
  std::string updated_at;

  // Files already on disk were written under these names, so renaming one cuts it off from its
  // stored value.
  static constexpr auto fields = record::fields(
      record::field("id", &StoredEntry::id), record::field("site_name", &StoredEntry::site_name),
      record::field("site_url", &StoredEntry::site_url), record::field("username", &StoredEntry::username),
      record::field("encrypted_password", &StoredEntry::encrypted_password),
      record::field("nonce", &StoredEntry::nonce), record::field("notes", &StoredEntry::notes),
      record::field("category", &StoredEntry::category),
      record::field("created_at", &StoredEntry::created_at),
      record::field("updated_at", &StoredEntry::updated_at));
};

// Leaves out the sealed password and the nonce, so it needs no key and works on a locked vault.
PasswordEntryView view_of(const StoredEntry& stored) {
  return {.id = stored.id,
          .site_name = stored.site_name,
          .site_url = stored.site_url,
          .username = stored.username,
          .notes = stored.notes,
          .category = stored.category,
          .created_at = stored.created_at,
          .updated_at = stored.updated_at};
}

// Draws a new nonce on each call, so saving the same entry twice gives different bytes. The nonce
// is stored beside the sealed password because open_password needs that very one.
StoredEntry seal(const PasswordEntry& entry, const cipher::Key& key) {
  const cipher::Nonce nonce = cipher::random_nonce();
  // Only a view into nonce, which therefore has to live until the return below has copied it.
  const std::string_view nonce_bytes = cipher::bytes_of(nonce);
  const std::string sealed = cipher::seal(key, nonce, entry.password);
  return {.id = entry.view.id,
          .site_name = entry.view.site_name,
          .site_url = entry.view.site_url,
          .username = entry.view.username,
          .encrypted_password = {sealed.begin(), sealed.end()},
          .nonce = {nonce_bytes.begin(), nonce_bytes.end()},
          .notes = entry.view.notes,
          .category = entry.view.category,
          .created_at = entry.view.created_at,
          .updated_at = entry.view.updated_at};
}

// Fails at the first of three checks: the nonce has the wrong form, the cipher rejects the bytes
// under this key, or the opened bytes are not UTF-8. A caller thus gets either valid text or an
// error, never half a result.
Result<std::string> open_password(const StoredEntry& stored, const cipher::Key& key) {
  const auto nonce = cipher::from_bytes<cipher::Nonce>(stored.nonce);
  if (!nonce) return error::config("Invalid nonce in the password vault");
  const std::string sealed(stored.encrypted_password.begin(), stored.encrypted_password.end());
  auto password = cipher::open(key, *nonce, sealed);
  if (!password) return error::config("Decryption failed: it was changed, or sealed with another key");
  if (!text::is_valid_utf8(*password)) return error::config("UTF-8 conversion failed: this is no text");
  return *std::move(password);
}

/// Earlier versions kept the key in a file. What they sealed opens only with it.
Result<cipher::Key> find_key(const std::filesystem::path& data_folder) {
  const auto file = files::read(data_folder / ".password_vault_key", sizeof(cipher::Key));
  if (const auto key = file.ok() ? cipher::from_bytes<cipher::Key>(*file) : std::nullopt) return *key;
  // The file counts as absent when it was read but holds no key, when it does not exist, and when
  // it is larger than a key. Any other failure, such as a denied permission, must stop here: going
  // on to the keychain would give a different key, under which entries sealed with the file's key
  // would not open.
  const bool is_no_key =
      file.ok() || file.error().system_error == ENOENT || file.error().system_error == EFBIG;
  if (!is_no_key) return error::config("its key file cannot be read: " + file.error().message);
  return local_secret::keychain::key(local_secret::Purpose::PasswordVaultKey, true);
}

}  // namespace

Result<PasswordVault> PasswordVault::open(const std::filesystem::path& data_folder) {
  std::filesystem::path folder = data_folder / "password_vault";
  TRY(error::or_tell("Failed to create password vault dir", files::create_private_folder(folder)));
  // Done before the vault is handed out, while none of its own writes can be under way.
  files::remove_unfinished(folder);
  Result<cipher::Key> key = find_key(data_folder);
  // A missing key is no failure of open: the reason travels along in key_ and comes back from each
  // call that needs the key.
  if (!key.ok()) logging::warn("The password vault is locked: {}", key.error().message);
  return PasswordVault(std::move(folder), std::move(key));
}

Result<> PasswordVault::save_entry(const PasswordEntry& entry) {
  // Sealed before the file is touched, so a locked vault or an entry that is too long leaves the
  // old file alone.
  const std::string content = TRY(sealed_content(entry));
  const auto file = file_of(entry.view.id);
  if (!file) return error::config("Failed to save entry: its id cannot be a file's name");
  return error::or_tell("Failed to save entry", files::replace(*file, content));
}

Result<> PasswordVault::add_entries(const std::vector<PasswordEntry>& entries) {
  // Returns before the key is asked for, so adding nothing succeeds on a locked vault too.
  if (entries.empty()) return {};
  std::map<std::string, std::string> contents;
  // Seals them all in memory first: if the tenth fails, TRY returns before the first file is
  // written.
  for (const PasswordEntry& entry : entries) contents[entry.view.id + kEnding] = TRY(sealed_content(entry));
  return error::or_tell("Failed to save entry", files::create_together(folder_, contents));
}

Result<PasswordEntry> PasswordVault::get_entry(std::string_view id) const {
  const auto file = file_of(id);
  // An id that file_of refuses is treated as a file that does not exist, so both end as "Entry not
  // found".
  Result<std::string> read = file ? files::read(*file, kLargestEntry) : error::io(ENOENT);
  const std::string content = TRY(error::or_tell("Entry not found", std::move(read)));
  const auto stored = TRY(record::read<StoredEntry>(content));
  // The key comes last, so a missing or damaged entry is reported as such even when the vault is
  // locked.
  std::string password = TRY(open_password(stored, TRY(key())));
  return PasswordEntry{view_of(stored), std::move(password)};
}

Result<std::vector<PasswordEntryView>> PasswordVault::list_entries() const {
  const auto files = TRY(error::or_tell("Failed to read vault dir", entry_files()));
  std::vector<std::pair<std::string, PasswordEntryView>> by_name;
  for (const std::filesystem::path& file : files) {
    const auto stored = record::read<StoredEntry>(files::read(file, kLargestEntry).value_or(""));
    if (stored.ok()) by_name.emplace_back(text::lower(stored->site_name), view_of(*stored));
  }
  // Compares the lowercased names byte by byte, so names that start with a non-ASCII letter come
  // after "z". "GitHub" and "github" are equal here, and the stable sort leaves them in the order
  // the folder gave.
  std::stable_sort(by_name.begin(), by_name.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<PasswordEntryView> entries;
  entries.reserve(by_name.size());
  for (auto& [name, entry] : by_name) entries.push_back(std::move(entry));
  return entries;
}

Result<> PasswordVault::delete_entry(std::string_view id) {
  const auto file = file_of(id);
  // No file can exist under such an id, so there is nothing to delete.
  if (!file) return {};
  std::error_code failure;
  // Returns false without an error when the file was not there, which is how an unknown id ends in
  // success.
  const bool removed = std::filesystem::remove(*file, failure);
  if (failure) return error::config("Failed to delete entry: " + error::io(failure.value()).message);
  if (removed) files::flush_folder(folder_).ignore();  // it is gone; only a power cut could bring it back
  return {};
}

// Goes by file names and opens nothing, so it can be higher than the number that list_entries
// returns.
uint64_t PasswordVault::entry_count() const { return entry_files().value_or({}).size(); }

Result<std::string> PasswordVault::sealed_content(const PasswordEntry& entry) const {
  std::string content = json::write_indented(record::to_json(seal(entry, TRY(key()))));
  if (content.size() > kLargestEntry) return error::config("Failed to save entry: it is too long");
  return content;
}

Result<cipher::Key> PasswordVault::key() const {
  return error::or_tell("The password vault cannot be opened", key_);
}

/// Nothing for an id that can't name a file directly in the folder.
std::optional<std::filesystem::path> PasswordVault::file_of(std::string_view id) const {
  // The length is given because the third character is a NUL, at which the string would otherwise
  // end.
  constexpr std::string_view kRefused("/\\\0", 3);
  // The longest id makes a name of 200 + 5 = 205 bytes, which leaves 50 for a longer name beside
  // it. Dots need no refusal: ".." becomes "...json", a plain name in the folder.
  if (id.empty() || id.size() > kLongestId || id.find_first_of(kRefused) != id.npos) return std::nullopt;
  return folder_ / (std::string(id) + kEnding);
}

Result<std::vector<std::filesystem::path>> PasswordVault::entry_files() const {
  std::vector<std::filesystem::path> found;
  FolderEntries entries(folder_);
  for (const auto& entry : entries) {
    if (entry.path().extension() == kEnding) found.push_back(entry.path());
  }
  // Asked after the loop, because a listing that broke off shows only here. The files found so far
  // are then dropped, so that a part is not taken for the whole.
  TRY(entries.listed());
  return found;
}

}  // namespace password_vault
