/*
 * Checks a minisign signature with OpenSSL, over a file and over the comment that goes with it.
 * check_signature splits the decoded key and signature into lines, unpacks the marked line of each
 * and compares their key numbers. Then it verifies twice with the same key: first the digest of
 * the bytes, then the first signature together with the comment. The comment is compared with the
 * expected one last, and the first thing that does not fit ends the check with its own error.
 */
#include "updates/release_signature.h"

#include <array>
#include <memory>
#include <openssl/evp.h>
#include <vector>

#include "base/base64.h"

namespace updates {

namespace {

constexpr std::size_t kSignatureSize = 64;
constexpr std::string_view kCommentStart = "trusted comment: ";

// Lets unique_ptr free the OpenSSL object on each way out of has_signed.
struct FreeKey {
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
};
struct FreeContext {
  void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};

const unsigned char* bytes_of(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

/// An algorithm of two letters, the key's number of 8 bytes, and the key or the signature itself.
struct Marked {
  std::string algorithm;
  std::string key_number;
  std::string content;
};

std::optional<Marked> marked(std::string_view line, std::size_t content_size) {
  const auto decoded = base64::decode(line);
  if (!decoded || decoded->size() != 2 + 8 + content_size) return std::nullopt;
  return Marked{decoded->substr(0, 2), decoded->substr(2, 8), decoded->substr(10)};
}

// A line break at the end adds no empty line, so the counts of 2 and 4 lines hold with or without
// it.
std::vector<std::string> lines_of(std::string_view file) {
  std::vector<std::string> lines;
  while (!file.empty()) {
    // Without a further line break find gives npos, and the minimum makes that the rest of the
    // text.
    const std::size_t end = std::min(file.find('\n'), file.size());
    std::string_view line = file.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    lines.emplace_back(line);
    file.remove_prefix(std::min(end + 1, file.size()));
  }
  return lines;
}

bool has_signed(const std::string& key, const std::string& signature, std::string_view message) {
  const std::unique_ptr<EVP_PKEY, FreeKey> opened(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes_of(key), key.size()));
  const std::unique_ptr<EVP_MD_CTX, FreeContext> context(EVP_MD_CTX_new());
  // Ed25519 takes no separate digest, hence the null arguments, and verifies in one call. Only 1
  // means that it fits: OpenSSL has other values for a mismatch and for an error.
  return opened && context &&
         EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, opened.get()) == 1 &&
         EVP_DigestVerify(context.get(), bytes_of(signature), signature.size(), bytes_of(message),
                          message.size()) == 1;
}

/// Computers that allow only certified ciphers refuse it.
Result<std::string> blake2b(std::string_view bytes) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  unsigned int size = 0;
  if (EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, EVP_blake2b512(), nullptr) != 1)
    return error::config("this computer can't check the signature");
  return std::string(reinterpret_cast<const char*>(digest.data()), size);
}

}  // namespace

Result<> check_signature(std::string_view public_key, std::string_view signature, std::string_view bytes,
                         std::string_view comment) {
  constexpr std::size_t kKeySize = 32;
  const auto key_lines = lines_of(base64::decode(public_key).value_or(""));
  // The first line is a comment that nothing here reads. The second holds the key.
  const auto key = key_lines.size() == 2 ? marked(key_lines[1], kKeySize) : std::nullopt;
  if (!key || key->algorithm != "Ed") return error::config("the public key can't be read");

  const auto lines = lines_of(base64::decode(signature).value_or(""));
  const auto own = lines.size() == 4 ? marked(lines[1], kSignatureSize) : std::nullopt;
  // "ED" signs the digest of the bytes. The older "Ed" signs the bytes themselves, and nobody needs it.
  if (!own || own->algorithm != "ED" || !lines[2].starts_with(kCommentStart))
    return error::config("the signature can't be read");
  if (own->key_number != key->key_number) return error::config("another key made the signature");
  if (!has_signed(key->content, own->content, TRY(blake2b(bytes))))
    return error::config("the signature is not that of the file");

  const std::string told = lines[2].substr(kCommentStart.size());
  const auto second = base64::decode(lines[3]);
  // The first signature is part of what the second one covers, so a comment taken from another
  // release's signature does not fit.
  if (!second || !has_signed(key->content, *second, own->content + told))
    return error::config("the signature's comment was changed");
  // By now the key has vouched for the comment, so the message can quote it.
  if (told != comment) return error::config("the signature is that of \"" + told + "\"");
  return {};
}

}  // namespace updates
