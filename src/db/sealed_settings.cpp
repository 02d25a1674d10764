/*
 * Keeps settings sealed for a purpose, while still reading those stored plain. A plain one is
 * sealed by the first read that can do so. The two directions fail differently: a value that can't
 * be opened reads as nothing, while one that can't be sealed is refused with an error, and the
 * stored one stays.
 */
#include "base/logging.h"
#include "db/database.h"
#include "local_secret/local_secret.h"

namespace db {

namespace {

/// A value from the time before sealing. It is sealed only while it still stands: somebody may have signed
/// out meanwhile.
Result<> seal_in_place(Database& store, const std::string& key, const std::string& plain,
                       local_secret::Purpose purpose) {
  const std::string sealed = TRY(local_secret::seal_text_checked(plain, purpose));
  // Writes only if the setting still equals the plain text. Where it doesn't, change_settings
  // gives false, which is no failure here: the newer value stands.
  TRY(store.change_settings({{key, sealed}}, {key, plain}));
  return {};
}

}  // namespace

Result<std::optional<std::string>> Database::get_sealed_setting(std::string_view key,
                                                                local_secret::Purpose purpose) {
  auto stored = TRY(get_setting(key));
  if (!stored || stored->empty()) return std::optional<std::string>();
  auto opened = local_secret::open_text(*stored, purpose);
  if (!opened.ok()) {
    logging::warn("The saved {} cannot be opened on this account: {}", key, opened.error().message);
    return std::optional<std::string>();
  }
  // An empty result without an error means that the text wasn't sealed, so it goes on below as
  // plain.
  if (*opened) return opened;
  if (local_secret::seals_texts(purpose)) {
    const Result<> sealed = seal_in_place(*this, std::string(key), *stored, purpose);
    if (!sealed.ok()) {
      logging::warn("Could not seal the saved {}; it stays as it was: {}", key, sealed.error().message);
    }
  }
  // The plain text is handed out whether or not sealing it worked.
  return stored;
}

Result<> Database::set_sealed_setting(std::string_view key, std::string_view value,
                                      local_secret::Purpose purpose) {
  // An empty value is stored as it is; get_sealed_setting reads it as no setting.
  if (value.empty() || !local_secret::seals_texts(purpose)) return set_setting(key, value);
  const auto sealed = local_secret::seal_text_checked(value, purpose);
  if (!sealed.ok()) {
    logging::warn("Could not seal {}; kept as before: {}", key, sealed.error().message);
    return sealed.error();
  }
  return set_setting(key, *sealed);
}

}  // namespace db
