/*
 * Gives each purpose its key, from memory when it is known and otherwise from the account's
 * keychain. A key that was found or made is remembered for the rest of the process, or until
 * replace() is called. A temporary key exists in memory only, and key() returns it without asking
 * the keychain. Where both locks are needed, the keychain's is taken before that of the known
 * keys; the other order could deadlock.
 */
#include <chrono>
#include <map>

#include "base/locked.h"
#include "base/unstoppable.h"
#include "local_secret/local_secret.h"

namespace local_secret::keychain {

namespace {

using platform::Keychain;

/// Held while a key is looked for or made, so that one process makes one key.
Locked<std::shared_ptr<Keychain>>& keychain_in_use() {
  static Locked<std::shared_ptr<Keychain>> keychain(
      platform::account_keychain("quelvane.desktop", "Quelvane"));
  return keychain;
}

struct KnownKey {
  cipher::Key key;
  bool is_temporary = false;
};
/// Each key that was found or made. May be taken while the keychain is held.
Locked<std::map<Purpose, KnownKey>>& known_keys() {
  static Locked<std::map<Purpose, KnownKey>> keys;
  return keys;
}

std::optional<KnownKey> known_key(Purpose purpose) {
  const auto keys = known_keys().lock_anyway();
  const auto found = keys->find(purpose);
  return found == keys->end() ? std::nullopt : std::optional(found->second);
}

/// Some keychains never answer.
template <class T>
Result<T> within_limit(std::function<Result<T>(std::stop_token)> ask) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(5);
  auto question = unstoppable::Question<Result<T>>::ask("keychain", std::move(ask));
  if (!question.ok()) return error::config(question.error().message);
  // No value means that no answer came in time; an answer may still be an error of the keychain's
  // own.
  const std::optional<Result<T>> answered = question->wait_until(deadline, {});
  if (!answered) return error::config("the Keychain did not answer within 5 seconds");
  return error::or_tell("the Keychain refused", *answered);
}

Result<std::optional<cipher::Key>> read(const std::shared_ptr<Keychain>& keychain,
                                        const std::string& account) {
  // The question holds copies, also of the pointer to the keychain, so it needs nothing of this
  // call once the wait is given up.
  const auto secret = TRY(within_limit<std::optional<std::string>>(
      [=](std::stop_token stop) { return keychain->read(account, stop); }));
  // A missing key is no error, so that the caller may make one. An empty or malformed one is, so
  // that no new key is made in its stead.
  if (!secret) return std::optional<cipher::Key>();
  if (secret->empty()) return error::config("the Keychain's answer was not a key");
  const auto key = cipher::from_bytes<cipher::Key>(*secret);
  if (!key) return error::config("the key in the Keychain is not one");
  return key;
}

/// False when another process was faster.
Result<bool> add(const std::shared_ptr<Keychain>& keychain, const std::string& account,
                 const cipher::Key& key) {
  const std::string secret(cipher::bytes_of(key));
  return within_limit<bool>([=](std::stop_token stop) { return keychain->add(account, secret, stop); });
}

// Asks up to three times, to read, add and read again, so with 5 seconds each it can take about
// 15.
Result<cipher::Key> find_or_make(const std::shared_ptr<Keychain>& keychain, const std::string& account,
                                 bool create) {
  if (const auto found = TRY(read(keychain, account))) return *found;
  // A new key could not open what was sealed with the lost one.
  if (!create) return error::config("could not open: its key is not in this account's Keychain");
  const cipher::Key made = cipher::random_key();
  if (TRY(add(keychain, account, made))) return made;
  // The other process's key is in place now: it is used, and the one made here is dropped.
  if (const auto found = TRY(read(keychain, account))) return *found;
  return error::config("its key could not be kept in the Keychain");
}

}  // namespace

Result<cipher::Key> key(Purpose purpose, bool create) {
  // Looked up without the keychain's lock, so a known key is had at once even while another thread
  // waits for the keychain.
  if (const auto known = known_key(purpose)) return known->key;
  const auto keychain = TRY(keychain_in_use().lock());
  if (const auto known = known_key(purpose)) return known->key;  // made while this waited
  const cipher::Key found = TRY(find_or_make(*keychain, account_name(purpose), create));
  known_keys().lock_anyway()->emplace(purpose, KnownKey{found});
  return found;
}

void use_temporary_key(Purpose purpose) {
  // A key that is known already stays, and does not become temporary.
  known_keys().lock_anyway()->try_emplace(purpose, KnownKey{cipher::random_key(), true});
}

void drop_temporary_key(Purpose purpose) {
  const auto keys = known_keys().lock_anyway();
  const auto known = keys->find(purpose);
  // A key from the keychain stays. Once a temporary one is gone, the next key() asks the keychain.
  if (known != keys->end() && known->second.is_temporary) keys->erase(known);
}

bool has_temporary_key(Purpose purpose) {
  const auto known = known_key(purpose);
  return known && known->is_temporary;
}

// Keys are found again by these names: under a changed name, one that was kept before would count
// as missing.
std::string account_name(Purpose purpose) {
  switch (purpose) {
    case Purpose::AuthToken: return "quelvane.desktop/auth-token/1";
    case Purpose::PasswordVaultKey: return "quelvane.desktop/password-vault-key/1";
    case Purpose::FleetDeviceToken: return "quelvane.desktop/fleet-device-token/1";
  }
  return {};
}

std::shared_ptr<Keychain> replace(std::shared_ptr<Keychain> keychain) {
  const auto in_use = keychain_in_use().lock_anyway();
  // What is known came from the old keychain or was temporary; the new one must be asked afresh.
  known_keys().lock_anyway()->clear();
  return std::exchange(*in_use, std::move(keychain));
}

}  // namespace local_secret::keychain
