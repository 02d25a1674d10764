/*
 * Checks how the store seals one setting with a key from the keychain. The tests look at
 * "auth_token" in two ways: stored() gives the text as it lies in the table, opened() what a
 * caller gets after unsealing. The keychain belongs to the test, which can lock it or put another
 * in its place to steer what happens while a value is sealed.
 */
#include <gtest/gtest.h>

#include "db/database.h"
#include "private_folder.h"
#include "private_keychain.h"

namespace {

constexpr auto kToken = local_secret::Purpose::AuthToken;

class SealedSettings : public testing::Test {
 protected:
  std::string stored() { return store_->get_setting("auth_token").value().value_or("(never written)"); }
  std::optional<std::string> opened() { return store_->get_sealed_setting("auth_token", kToken).value(); }

  PrivateFolder folder_;
  UsePrivateKeychain keychain_;
  std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
};

TEST_F(SealedSettings, ASecretIsNeverWrittenInTheClear) {
  EXPECT_EQ(opened(), std::nullopt);
  store_->set_sealed_setting("auth_token", "secret", kToken).value();
  EXPECT_TRUE(stored().starts_with("keychain1:"));
  EXPECT_EQ(opened(), "secret");

  const std::string before = stored();
  // With no key remembered and the keychain locked, the store can neither seal nor open. The write
  // fails, the read gives nullopt instead of an error, and the sealed text stays for later.
  keychain_.forget_known_keys();
  keychain_->locked = true;
  EXPECT_FALSE(store_->set_sealed_setting("auth_token", "newer", kToken).ok());
  EXPECT_EQ(opened(), std::nullopt);
  EXPECT_EQ(stored(), before);
  EXPECT_TRUE(store_->set_sealed_setting("auth_token", "", kToken).ok()) << "signing out needs no key";
  EXPECT_EQ(stored(), "");
}

TEST_F(SealedSettings, APlainValueIsSealedAtItsFirstRead) {
  store_->set_setting("auth_token", "secret").value();
  keychain_->locked = true;
  EXPECT_EQ(opened(), "secret");
  EXPECT_EQ(stored(), "secret") << "it can't be sealed yet";
  keychain_->locked = false;
  EXPECT_EQ(opened(), "secret");
  EXPECT_TRUE(stored().starts_with("keychain1:"));
  EXPECT_EQ(opened(), "secret");
}

/// The keychain is asked between the read and the write; the person signs out just then.
TEST_F(SealedSettings, SealingInPlaceDoesNotUndoASignOut) {
  struct SignsOut : PrivateKeychain {
    explicit SignsOut(db::Database& store) : store(store) {}
    Result<bool> add(const std::string& account, const std::string& secret, std::stop_token stop) override {
      store.set_setting("auth_token", "").value();
      return PrivateKeychain::add(account, secret, stop);
    }
    db::Database& store;
  };
  store_->set_setting("auth_token", "secret").value();
  local_secret::keychain::replace(std::make_shared<SignsOut>(*store_));
  // This read finds "secret" and starts to seal it, and add() empties the setting meanwhile.
  // Writing the sealed text without comparing first would bring the token back.
  opened();
  EXPECT_EQ(stored(), "");
}

TEST_F(SealedSettings, ChangesAllOrNothing) {
  // Writes both settings only if "a" still holds what is expected, where nullopt means that it has
  // no row.
  const auto change = [&](std::optional<std::string> expected) {
    return store_->change_settings({{"a", "new"}, {"b", "new"}}, {"a", std::move(expected)}).value();
  };
  EXPECT_FALSE(change("")) << "never written is not empty";
  EXPECT_EQ(store_->setting_or("b", "none"), "none");
  EXPECT_TRUE(change(std::nullopt));
  EXPECT_EQ(store_->setting_or("b", "none"), "new");
  store_->set_setting("a", "").value();
  EXPECT_FALSE(change(std::nullopt));
  EXPECT_TRUE(change(""));
}

}  // namespace
