#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/cipher.h"
#include "base/result.h"
#include "platform/keychain.h"

/// Keys that lie in the account's keychain, and short texts sealed with them. A sealed text opens only where
/// the keychain holds its key, and only for the purpose it was sealed for. From any thread but the main one:
/// the keychain may need seconds. Failures are Config errors that tell the reason alone, without a sentence
/// around it.
namespace local_secret {

enum class Purpose { AuthToken, PasswordVaultKey, FleetDeviceToken };

namespace keychain {

/// The purpose's key, from the keychain the first time and from memory afterwards. Without `create`, a key
/// that was never made is a failure. A keychain that is locked, missing or silent for 5 seconds is a failure
/// too, never "no key".
Result<cipher::Key> key(Purpose purpose, bool create);

/// Gives the purpose a key that is kept nowhere, unless it has one: for where the keychain refuses. What is
/// sealed with it opens until the program ends, and never again.
void use_temporary_key(Purpose purpose);
/// Has the keychain asked again: it may have been unlocked since.
void drop_temporary_key(Purpose purpose);
bool has_temporary_key(Purpose purpose);

/// Under which name the keychain has the purpose's key. It is part of every seal, too.
std::string account_name(Purpose purpose);

/// Takes another keychain than the account's, for tests, and forgets the keys from before. Returns the one of
/// before.
std::shared_ptr<platform::Keychain> replace(std::shared_ptr<platform::Keychain> keychain);

}  // namespace keychain

/// Whether texts may be sealed for this purpose. The password vault's key is for the vault itself.
bool seals_texts(Purpose purpose);

/// Seals the text and proves that it opens again.
Result<std::string> seal_text_checked(std::string_view text, Purpose purpose);

/// A stored text, opened. Nothing when it was not sealed at all and is to be taken as it stands.
Result<std::optional<std::string>> open_text(std::string_view text, Purpose purpose);

std::array<std::byte, 32> hmac_sha256(std::string_view key, std::string_view message);

}  // namespace local_secret
