/*
 * Draws each character from one alphabet joined from the chosen classes. Random bytes come in
 * blocks, and those that would favour some characters are thrown away, so more blocks are fetched
 * until the password is long enough.
 */
#include "password_vault/generator.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "base/random.h"

namespace password_vault {

std::string generate_password(uint64_t length, const CharacterClasses& classes) {
  std::string alphabet;
  if (classes.lowercase) alphabet += "abcdefghijkmnopqrstuvwxyz";
  if (classes.uppercase) alphabet += "ABCDEFGHJKLMNPQRSTUVWXYZ";
  if (classes.digits) alphabet += "23456789";
  if (classes.symbols) alphabet += "!@#$%^&*()-_=+[]{}|;:,.<>?";
  if (alphabet.empty()) alphabet = "abcdefghijkmnopqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789!@#$%^&*";

  // Bytes above the alphabet's last whole round would make its first characters more likely.
  const std::size_t usable = 256 - 256 % alphabet.size();
  // 0 becomes 8, and 1000 becomes 128.
  const uint64_t wanted = std::clamp<uint64_t>(length, 8, 128);
  std::string password;
  while (password.size() < wanted) {
    std::array<std::byte, 128> bytes;
    fill_random(bytes);
    for (const std::byte byte : bytes) {
      const auto drawn = std::to_integer<std::size_t>(byte);
      // Lowercase alone has 25 characters: bytes from 250 up are dropped, and each character keeps
      // 10 byte values.
      if (drawn < usable && password.size() < wanted) password += alphabet[drawn % alphabet.size()];
    }
  }
  return password;
}

}  // namespace password_vault
