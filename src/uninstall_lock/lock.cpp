/*
 * Makes the lock for a new password and the proofs that are held against it. Lock::make draws a
 * salt and gets its hash from proof_of, the same function that later turns a typed password into a
 * proof, so equal passwords with equal salts give equal text.
 */
#include "uninstall_lock/lock.h"

#include <argon2.h>
#include <array>
#include <charconv>

#include "base/hasher.h"
#include "base/random.h"

namespace uninstall_lock {

namespace {

/// Nothing for a text that is not whole bytes, two digits each.
std::optional<std::string> from_hex(std::string_view text) {
  // The loop below steps by two and stops only exactly at the end, so an odd length would carry it
  // past.
  if (text.size() % 2 != 0) return std::nullopt;
  std::string bytes;
  for (const char* pair = text.data(); pair != text.data() + text.size(); pair += 2) {
    uint8_t byte = 0;
    // Both digits must be used up: "0a" gives 10, while "0g" stops after one digit and is refused.
    if (std::from_chars(pair, pair + 2, byte, 16).ptr != pair + 2) return std::nullopt;
    bytes += static_cast<char>(byte);
  }
  return bytes;
}

}  // namespace

Result<Lock> Lock::make(std::string_view password, std::string account) {
  std::array<std::byte, 16> random;
  fill_random(random);
  // 16 random bytes become 32 hexadecimal digits.
  Lock lock{.salt = hasher::hex_lower({reinterpret_cast<const char*>(random.data()), random.size()}),
            .account = std::move(account)};
  lock.hash = TRY(proof_of(password, lock.salt));
  return lock;
}

Result<std::string> proof_of(std::string_view password, std::string_view salt) {
  // These three are part of what the hash is. Changing one makes a different proof from the same
  // password and salt, and locks already kept would no longer match.
  constexpr uint32_t kPasses = 2;
  constexpr uint32_t kMemory = 19'456;  // KiB
  constexpr uint32_t kLanes = 1;
  const auto bytes = from_hex(salt);
  if (!bytes) return error::config("The saved password is damaged.");
  std::array<char, 32> hash;
  const int outcome = argon2id_hash_raw(kPasses, kMemory, kLanes, password.data(), password.size(),
                                        bytes->data(), bytes->size(), hash.data(), hash.size());
  if (outcome != ARGON2_OK) return error::config(argon2_error_message(outcome));
  return hasher::hex_lower({hash.data(), hash.size()});
}

}  // namespace uninstall_lock
