#pragma once

#include <array>
#include <cstddef>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

/// AES-256-GCM: nobody without the key can read what is sealed, or change it unnoticed.
namespace cipher {

using Key = std::array<std::byte, 32>;
/// Fresh for every seal; never used twice with one key.
using Nonce = std::array<std::byte, 12>;
using Tag = std::array<std::byte, 16>;

/// A Key, Nonce or Tag from a text or list of as many bytes; nothing from any other.
template <class Secret, class Bytes>
std::optional<Secret> from_bytes(const Bytes& bytes) {
  static_assert(sizeof(*bytes.data()) == 1);
  Secret secret;
  if (bytes.size() != secret.size()) return std::nullopt;
  std::memcpy(secret.data(), bytes.data(), secret.size());
  return secret;
}
/// The bytes of a Key, Nonce or Tag, which has to outlive them.
template <std::size_t size>
std::string_view bytes_of(const std::array<std::byte, size>& secret) {
  return {reinterpret_cast<const char*>(secret.data()), size};
}

Key random_key();
Nonce random_nonce();

/// The cipher text followed by its tag, for at most 1 GiB. `associated` is not stored, but opening needs the
/// same.
std::string seal(const Key& key, const Nonce& nonce, std::string_view plain,
                 std::string_view associated = {});
/// Nothing when the tag does not verify: another key or nonce, other associated data, or changed bytes.
std::optional<std::string> open(const Key& key, const Nonce& nonce, std::string_view sealed,
                                std::string_view associated = {});

/// The same for content too large for memory, piece by piece. What an opener gave is valid only once
/// verify() says so.
class Stream {
 public:
  static Stream sealer(const Key& key, const Nonce& nonce, std::string_view associated = {});
  static Stream opener(const Key& key, const Nonce& nonce, std::string_view associated = {});

  /// Seals or opens one piece of at most 1 GiB into `out`, which has room for as many bytes.
  void update(std::string_view piece, char* out);
  /// Ends sealing.
  Tag tag();
  /// Ends opening.
  bool verify(const Tag& tag);

 private:
  struct Free {
    void operator()(void* context) const;
  };
  Stream(const Key& key, const Nonce& nonce, std::string_view associated, bool sealing);

  std::unique_ptr<void, Free> context_;
};

}  // namespace cipher
