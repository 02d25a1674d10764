#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/cipher.h"
#include "base/files.h"

/// Content on its way into the vault and out of it: piece by piece, so that its size doesn't matter.
namespace quarantine::vault_content {

struct Digests {
  std::string plain;
  std::string sealed;
};

/// Reads `size` bytes of `source` once and writes them into `sealed`, encrypted and followed by their tag. A
/// source that ends before, or is too large for the cipher, is a failure.
Result<Digests> seal(const OpenFile& source, uint64_t size, const OpenFile& sealed, const cipher::Key& key,
                     const cipher::Nonce& nonce);

/// Writes the content into `target`, where it is worth nothing until this succeeds: the sealed bytes have the
/// digest `expected` and the tag verifies. Gives the content's own SHA-256; nothing when it was sealed with
/// another key or nonce.
Result<std::optional<std::string>> open(const OpenFile& sealed, std::string_view expected,
                                        const OpenFile& target, const cipher::Key& key,
                                        const cipher::Nonce& nonce);

}  // namespace quarantine::vault_content
