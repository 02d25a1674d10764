/*
 * Loads the vault's key from its file, and puts a new one there when there is none or the file
 * holds no usable one. Both entry points read through content_of() and key_of(). read_or_make()
 * gives the one key in use and renames a damaged file before make() writes; read_all() finds the
 * renamed files again by their name.
 */
#include "quarantine/vault_key.h"

#include <cerrno>
#include <optional>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/ids.h"
#include "base/logging.h"
#include "quarantine/vault_failure.h"

namespace quarantine::vault_key {

namespace {

constexpr std::string_view kUnreadable = "Failed to read vault key";
constexpr std::string_view kAside = ".damaged-";

std::optional<cipher::Key> key_of(const Result<std::string>& content) {
  return content.ok() ? cipher::from_bytes<cipher::Key>(*content) : std::nullopt;
}

Result<std::string> content_of(const std::filesystem::path& file) {
  return files::read(file, sizeof(cipher::Key));
}

Result<> set_aside(const std::filesystem::path& file) {
  std::filesystem::path aside = file;
  aside += std::string(kAside) + ids::uuid().substr(0, 8);
  logging::warn("The vault key is damaged; it is kept as {}", aside.string());
  return files::rename(file, aside);
}

Result<cipher::Key> make(const std::filesystem::path& file) {
  const cipher::Key key = cipher::random_key();
  TRY(or_tell("Failed to create the folder for the vault key",
              files::create_private_folder(file.parent_path())));
  // The key is handed out only once it is written, so nothing gets sealed with a key that is not
  // on disk.
  TRY(or_tell("Failed to write vault key", files::replace(file, cipher::bytes_of(key))));
  logging::info("Generated new quarantine vault encryption key");
  return key;
}

}  // namespace

Result<std::vector<cipher::Key>> read_all(const std::filesystem::path& file) {
  const Result<std::string> content = content_of(file);
  std::vector<cipher::Key> keys;
  if (const auto key = key_of(content)) keys.push_back(*key);
  const std::string aside = file.filename().string() + std::string(kAside);
  for (const auto& entry : FolderEntries(file.parent_path())) {
    if (!entry.path().filename().string().starts_with(aside)) continue;
    // A file set aside after a disk error may be readable by now; one that still gives no key is
    // passed over.
    if (const auto key = key_of(content_of(entry.path()))) keys.push_back(*key);
  }
  if (!keys.empty()) return keys;
  // A failed read returns here with its own cause; content that was read but is no key gets to the
  // next line.
  TRY(or_tell(kUnreadable, content));
  return error::quarantine(fmt::format("{}: it is damaged", kUnreadable));
}

Result<cipher::Key> read_or_make(const std::filesystem::path& file) {
  constexpr int kTries = 5;  // a disk that fails once may do better the next moment
  const auto failure_of = [](const Result<std::string>& content) {
    return content.ok() ? 0 : content.error().system_error;
  };
  Result<std::string> content = content_of(file);
  // With kTries at 5 this adds up to four reads to the one above; any result but EIO ends it at
  // once.
  for (int tries = 1; tries < kTries && failure_of(content) == EIO; ++tries) content = content_of(file);
  if (const auto key = key_of(content)) return *key;
  const int failure = failure_of(content);
  if (failure == ENOENT) return make(file);
  // Content that was read but is no key counts as damage. A failure such as EACCES does not: the
  // next line returns it and leaves the file in place, since the key in it may be good.
  const bool is_damaged = content.ok() || failure == EFBIG || failure == EIO;
  if (!is_damaged) TRY(or_tell(kUnreadable, content));
  // The rename has to succeed first, because make() replaces whatever has this name.
  TRY(or_tell("Failed to write vault key", set_aside(file)));
  return make(file);
}

}  // namespace quarantine::vault_key
