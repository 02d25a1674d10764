#include "quarantine/vault_key.h"

#include <cerrno>
#include <optional>

#include "base/files.h"
#include "base/ids.h"
#include "base/logging.h"
#include "quarantine/vault_failure.h"

namespace quarantine::vault_key {

namespace {

constexpr std::string_view kUnreadable = "Failed to read vault key";

std::optional<cipher::Key> key_of(const Result<std::string>& content) {
  return content.ok() ? cipher::from_bytes<cipher::Key>(*content) : std::nullopt;
}

Result<std::string> content_of(const std::filesystem::path& file) {
  return files::read(file, sizeof(cipher::Key));
}

Result<> set_aside(const std::filesystem::path& file) {
  std::filesystem::path aside = file;
  aside += ".damaged-" + ids::uuid().substr(0, 8);
  logging::warn("The vault key is damaged; it is kept as {}", aside.string());
  return files::rename(file, aside);
}

Result<cipher::Key> make(const std::filesystem::path& file) {
  const cipher::Key key = cipher::random_key();
  TRY(or_tell("Failed to create the folder for the vault key",
              files::create_private_folder(file.parent_path())));
  TRY(or_tell("Failed to write vault key", files::replace(file, cipher::bytes_of(key))));
  logging::info("Generated new quarantine vault encryption key");
  return key;
}

}  // namespace

Result<cipher::Key> read(const std::filesystem::path& file) {
  const Result<std::string> content = content_of(file);
  if (const auto key = key_of(content)) return *key;
  TRY(or_tell(kUnreadable, content));
  return error::quarantine(fmt::format("{}: it is damaged", kUnreadable));
}

Result<cipher::Key> read_or_make(const std::filesystem::path& file) {
  const Result<std::string> content = content_of(file);
  if (const auto key = key_of(content)) return *key;
  const int failure = content.ok() ? 0 : content.error().system_error;
  if (failure == ENOENT) return make(file);
  const bool has_other_length = content.ok() || failure == EFBIG;
  if (!has_other_length) TRY(or_tell(kUnreadable, content));
  TRY(or_tell("Failed to write vault key", set_aside(file)));
  return make(file);
}

}  // namespace quarantine::vault_key
