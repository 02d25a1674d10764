#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"

namespace uninstall_lock {

/// The password that is asked for before the program is removed, as the protection service keeps it: a proof
/// that tells nobody the password.
struct Lock {
  /// Hexadecimal, as is the hash.
  std::string salt;
  std::string hash;
  /// Whoever signs in to this account again may turn the lock off.
  std::string account;
  /// Set by the company.
  bool managed = false;

  /// With a fresh salt. Takes a moment, and 19 MiB for it.
  static Result<Lock> make(std::string_view password, std::string account);

  static constexpr auto fields =
      record::fields(record::field("salt", &Lock::salt), record::field("hash", &Lock::hash),
                     record::field("account", &Lock::account), record::field("managed", &Lock::managed));
};

/// What the service tells of the lock in force.
struct LockStatus {
  bool on = false;
  std::optional<std::string> salt;
  bool managed = false;

  static constexpr auto fields =
      record::fields(record::field("on", &LockStatus::on), record::field("salt", &LockStatus::salt),
                     record::or_default("managed", &LockStatus::managed));
};

/// What a password and a salt make: Argon2id, slow on purpose. The same for the same two. Fails for a salt
/// that is none.
Result<std::string> proof_of(std::string_view password, std::string_view salt);

}  // namespace uninstall_lock
