#pragma once

#include <memory>
#include <optional>
#include <stop_token>
#include <string>

#include "base/result.h"

namespace platform {

/// Where the system keeps small secrets for the person's account. Items are named by an account's name. No
/// call ever asks the person for anything: a keychain that is locked, missing or not set up refuses, with a
/// Config error that tells the reason. Each call may take as long as the system likes, or end soon after
/// `stop` is requested.
class Keychain {
 public:
  virtual ~Keychain() = default;

  /// The item's secret, byte for byte. Nothing only when the keychain is open and has no such item.
  virtual Result<std::optional<std::string>> read(const std::string& account, std::stop_token stop) = 0;

  /// False when there is an item of this name already, which then stays as it is.
  virtual Result<bool> add(const std::string& account, const std::string& secret, std::stop_token stop) = 0;
};

/// The items of one service in the account's own keychain. New ones carry the label, for people who look
/// there.
std::shared_ptr<Keychain> account_keychain(std::string service, std::string label);

}  // namespace platform
