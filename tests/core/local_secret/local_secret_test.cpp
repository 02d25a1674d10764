/*
 * Seals and opens texts with keys from a Keychain that the tests put in place of the real one. Its
 * items can be read and changed directly, and it can be locked to make it fail. Keys are also
 * remembered by the code under test, so tests call forget_known_keys() where the Keychain itself
 * has to be asked. The remaining tests cover temporary keys, races for a new key and the HMAC
 * function.
 */
#include "local_secret/local_secret.h"

#include <gtest/gtest.h>
#include <thread>

#include "base/base64.h"
#include "base/hasher.h"
#include "private_keychain.h"

namespace {

using namespace local_secret;

// The name under which the Keychain holds the key for Purpose::FleetDeviceToken. A test plants
// damaged secrets there, so it has to match the name the code looks up.
const std::string kFleetKey = "quelvane.desktop/fleet-device-token/1";

// Folds the three outcomes into one text, so that a table can list them: an error, a text that was
// not sealed, and an opened one.
std::string opened(const std::string& text, Purpose purpose = Purpose::FleetDeviceToken) {
  const auto outcome = open_text(text, purpose);
  if (!outcome.ok()) return "failed: " + outcome.error().message;
  return *outcome ? "opened: " + **outcome : "not sealed";
}

TEST(LocalSecret, OpensOnlyWhatWasSealedForItsPurposeOnThisAccount) {
  UsePrivateKeychain keychain;
  const std::string sealed = seal_text_checked("tök", Purpose::FleetDeviceToken).value();
  EXPECT_NE(sealed, seal_text_checked("tök", Purpose::FleetDeviceToken).value());
  // Makes a key for AuthToken. Opening with the wrong purpose below then fails because the key
  // does not fit, not because there is none.
  seal_text_checked("", Purpose::AuthToken).value();
  keychain.forget_known_keys();

  std::string cut = sealed, changed = sealed;
  // Four characters are one whole Base64 group, so what is left still decodes and the failure
  // comes from the check of the contents.
  cut.resize(cut.size() - 4);
  // The prefix "keychain1:" takes the places 0 to 9, so place 20 lies in the sealed part. The
  // choice between two letters makes sure that it does change.
  changed[20] = changed[20] == 'A' ? 'B' : 'A';
  const auto sealed_bytes = [](std::size_t size) {
    return "keychain1:" + base64::encode(std::string(size, 'x'));
  };
  const std::string not_ours = "failed: could not open: it was not sealed with this Mac's key for it";
  // The prefix with its colon, in this spelling, decides whether a text counts as sealed; after
  // it, damage is an error. 11 bytes are too short, and from 12 on the key is tried and does not
  // fit.
  const std::pair<std::string, std::string> cases[] = {
      {sealed, "opened: tök"},
      {"", "not sealed"},
      {"keychain1", "not sealed"},
      {"Keychain1:" + sealed, "not sealed"},
      {"keychain1:", "failed: could not open: it is too short"},
      {"keychain1:QR==", "failed: what was sealed is not Base64"},
      {sealed_bytes(11), "failed: could not open: it is too short"},
      {sealed_bytes(12), not_ours},
      {sealed_bytes(27), not_ours},
      {sealed_bytes(28), not_ours},
      {cut, not_ours},
      {changed, not_ours},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(opened(text), expected) << text;
  EXPECT_EQ(opened(sealed, Purpose::AuthToken), not_ours);
  EXPECT_EQ(opened(sealed, Purpose::PasswordVaultKey), "failed: this is not sealed on a Mac");
  EXPECT_EQ(seal_text_checked("x", Purpose::PasswordVaultKey).error().message, "this is not sealed on a Mac");

  // Starts with no items, so the key that sealed the text above is missing here.
  UsePrivateKeychain another_account;
  EXPECT_EQ(opened(sealed), "failed: could not open: its key is not in this account's Keychain");
  EXPECT_TRUE(another_account->items.lock_anyway()->empty()) << "opening makes no key";
}

TEST(LocalSecret, WithoutAKeychainAKeyEndsWithTheProgram) {
  UsePrivateKeychain keychain;
  keychain->locked = true;
  keychain::use_temporary_key(Purpose::AuthToken);
  EXPECT_TRUE(keychain::has_temporary_key(Purpose::AuthToken));
  const std::string sealed = seal_text_checked("tök", Purpose::AuthToken).value();
  EXPECT_EQ(opened(sealed, Purpose::AuthToken), "opened: tök");

  // The key was not put into the Keychain, so unlocking that does not bring it back and the text
  // stays closed.
  keychain::drop_temporary_key(Purpose::AuthToken);
  keychain->locked = false;
  EXPECT_EQ(opened(sealed, Purpose::AuthToken),
            "failed: could not open: its key is not in this account's Keychain");
  // The reverse case: a key that the Keychain holds must be the same after a temporary one has
  // come and gone.
  const auto kept = keychain::key(Purpose::AuthToken, true).value();
  keychain::use_temporary_key(Purpose::AuthToken);
  keychain::drop_temporary_key(Purpose::AuthToken);
  EXPECT_FALSE(keychain::has_temporary_key(Purpose::AuthToken));
  EXPECT_EQ(keychain::key(Purpose::AuthToken, true).value(), kept);
}

TEST(LocalSecret, AKeychainThatFailsNeverCostsAKey) {
  UsePrivateKeychain keychain;
  const std::string sealed = seal_text_checked("token", Purpose::FleetDeviceToken).value();
  // A copy, to compare with after the failure. A new key written over the old one would make
  // everything sealed before unreadable.
  const auto items = *keychain->items.lock_anyway();

  // Otherwise the remembered key would serve and the lock would go unnoticed.
  keychain.forget_known_keys();
  keychain->locked = true;
  EXPECT_EQ(keychain::key(Purpose::FleetDeviceToken, true).error().message,
            "the Keychain refused: it is locked");
  EXPECT_EQ(opened(sealed), "failed: the Keychain refused: it is locked");
  keychain->locked = false;
  EXPECT_EQ(*keychain->items.lock_anyway(), items);
  EXPECT_EQ(opened(sealed), "opened: token") << "a failure is not remembered";

  for (const auto& [secret, reason] : {std::pair(std::string(16, 'k'), "the key in the Keychain is not one"),
                                       std::pair(std::string(), "the Keychain's answer was not a key")}) {
    keychain.forget_known_keys();
    (*keychain->items.lock_anyway())[kFleetKey] = secret;
    EXPECT_EQ(keychain::key(Purpose::FleetDeviceToken, true).error().message, reason);
    EXPECT_EQ((*keychain->items.lock_anyway())[kFleetKey], secret)
        << "a damaged key stays for its owner to see";
  }
}

TEST(LocalSecret, TheKeyOfAFasterProcessWins) {
  struct Raced : PrivateKeychain {
    Result<bool> add(const std::string& account, const std::string& secret, std::stop_token stop) override {
      // Another process stores its key between our look and our add(). emplace() leaves a key that
      // is already there alone, and the account is then taken when the real add() runs.
      items.lock_anyway()->emplace(account, std::string(32, 'f'));
      return PrivateKeychain::add(account, secret, stop);
    }
  };
  UsePrivateKeychain restores;
  keychain::replace(std::make_shared<Raced>());
  cipher::Key theirs;
  theirs.fill(std::byte{'f'});
  EXPECT_EQ(keychain::key(Purpose::AuthToken, true).value(), theirs);
}

TEST(LocalSecret, ThreadsAtOnceGetOneKey) {
  UsePrivateKeychain keychain;
  std::array<cipher::Key, 8> keys;
  {
    // The inner block joins the threads before the keys are compared. Each thread writes a slot of
    // its own, so the array needs no lock.
    std::array<std::jthread, keys.size()> threads;
    for (std::size_t i = 0; i < keys.size(); ++i) {
      threads[i] = std::jthread([&, i] { keys[i] = keychain::key(Purpose::AuthToken, true).value(); });
    }
  }
  for (const cipher::Key& key : keys) EXPECT_EQ(key, keys[0]);
}

/// RFC 4231, cases 1, 2 and 6.
TEST(LocalSecret, HmacMatchesThePublishedVectors) {
  const auto hmac = [](std::string_view key, std::string_view message) {
    const auto code = hmac_sha256(key, message);
    return hasher::hex_lower({reinterpret_cast<const char*>(code.data()), code.size()});
  };
  EXPECT_EQ(hmac(std::string(20, '\x0b'), "Hi There"),
            "b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7");
  EXPECT_EQ(hmac("Jefe", "what do ya want for nothing?"),
            "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
  // 131 bytes are more than SHA-256's block of 64, so this key is hashed before use; the two
  // shorter ones above are padded instead.
  EXPECT_EQ(hmac(std::string(131, '\xaa'), "Test Using Larger Than Block-Size Key - Hash Key First"),
            "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54");
}

}  // namespace
