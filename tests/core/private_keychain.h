#pragma once

#include <atomic>
#include <map>

#include "base/locked.h"
#include "local_secret/local_secret.h"

/// A keychain in memory, which a test can fill, lock and watch.
class PrivateKeychain : public platform::Keychain {
 public:
  Result<std::optional<std::string>> read(const std::string& account, std::stop_token) override {
    if (locked) return error::config("it is locked");
    const auto held = items.lock_anyway();
    const auto found = held->find(account);
    return found == held->end() ? std::optional<std::string>() : std::optional(found->second);
  }
  Result<bool> add(const std::string& account, const std::string& secret, std::stop_token) override {
    if (locked) return error::config("it is locked");
    return items.lock_anyway()->emplace(account, secret).second;
  }

  std::atomic<bool> locked = false;
  Locked<std::map<std::string, std::string>> items;
};

/// The program uses this keychain for as long as the object lives, and knows no key at its start and end.
/// Every test has an empty one from the beginning (private_keychain.cpp); this is for those that look at it.
class UsePrivateKeychain {
 public:
  UsePrivateKeychain() : before_(local_secret::keychain::replace(keychain_)) {}
  ~UsePrivateKeychain() { local_secret::keychain::replace(before_); }
  UsePrivateKeychain(const UsePrivateKeychain&) = delete;

  PrivateKeychain* operator->() const { return keychain_.get(); }
  /// As a new process does.
  void forget_known_keys() { local_secret::keychain::replace(keychain_); }

 private:
  std::shared_ptr<PrivateKeychain> keychain_ = std::make_shared<PrivateKeychain>();
  std::shared_ptr<platform::Keychain> before_;
};
