/*
 * Turns short texts into storable seals and back: a prefix, then Base64 over the nonce and what
 * the cipher gives. Sealing runs through protect(), which may make the purpose's key; opening runs
 * through unprotect(), which may not. Before a seal is handed out it takes the same way back
 * through open_text() that a later reader will. hmac_sha256() stands apart and uses no keychain.
 */
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "base/base64.h"
#include "base/panic.h"
#include "base/text.h"
#include "local_secret/local_secret.h"

namespace local_secret {

namespace {

// Tells a seal from plain text: with another prefix here, seals already stored would be taken as
// plain text.
constexpr std::string_view kSealed = "keychain1:";

/// The nonce, then what the cipher gives.
Result<std::string> protect(std::string_view plain, Purpose purpose) {
  const cipher::Key key = TRY(keychain::key(purpose, true));
  const cipher::Nonce nonce = cipher::random_nonce();
  return std::string(cipher::bytes_of(nonce)) +
         cipher::seal(key, nonce, plain, keychain::account_name(purpose));
}

Result<std::string> unprotect(std::string_view sealed, Purpose purpose) {
  const auto nonce = cipher::from_bytes<cipher::Nonce>(sealed.substr(0, sizeof(cipher::Nonce)));
  if (!nonce) return error::config("could not open: it is too short");
  // No key is made here: a new one could not open what an older one sealed.
  const cipher::Key key = TRY(keychain::key(purpose, false));
  auto plain = cipher::open(key, *nonce, sealed.substr(nonce->size()), keychain::account_name(purpose));
  if (!plain) return error::config("could not open: it was not sealed with this Mac's key for it");
  return *std::move(plain);
}

}  // namespace

bool seals_texts(Purpose purpose) { return purpose != Purpose::PasswordVaultKey; }

Result<std::string> seal_text_checked(std::string_view text, Purpose purpose) {
  if (!seals_texts(purpose)) return error::config("this is not sealed on a Mac");
  const std::string sealed = std::string(kSealed) + base64::encode(TRY(protect(text, purpose)));
  const auto opened = TRY(error::or_tell("the sealed copy did not open", open_text(sealed, purpose)));
  // An empty result, "not sealed at all", differs from each text as well and so fails here.
  if (opened != text) return error::config("the sealed copy did not open as the same");
  return sealed;
}

Result<std::optional<std::string>> open_text(std::string_view text, Purpose purpose) {
  if (!text.starts_with(kSealed)) return std::optional<std::string>();
  const auto sealed = base64::decode(text.substr(kSealed.size()));
  if (!sealed) return error::config("what was sealed is not Base64");
  if (!seals_texts(purpose)) return error::config("this is not sealed on a Mac");
  std::string opened = TRY(unprotect(*sealed, purpose));
  // Since sealing opens its own result, a text that is not UTF-8 is refused when it is sealed, not
  // only when it is read.
  if (!text::is_valid_utf8(opened)) return error::config("what was sealed is not UTF-8");
  return std::optional(std::move(opened));
}

std::array<std::byte, 32> hmac_sha256(std::string_view key, std::string_view message) {
  std::array<std::byte, 32> code;
  const auto bytes = [](const auto* data) { return reinterpret_cast<const unsigned char*>(data); };
  // No length is asked for: SHA-256 gives 32 bytes, just what the array holds.
  if (HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()), bytes(message.data()), message.size(),
           reinterpret_cast<unsigned char*>(code.data()), nullptr) == nullptr) {
    panic("HMAC-SHA-256 does not work on this computer");
  }
  return code;
}

}  // namespace local_secret
