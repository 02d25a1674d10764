/*
 * Computes SHA-256 and MD5 digests with OpenSSL and gives them as hexadecimal text, for bytes at
 * hand, for files and for content in pieces. Sha256 and Digester begin their contexts when
 * constructed and again in finish(), so they are always ready for new content. A Digester passes
 * each piece to a Sha256 and, if wanted, to an MD5 context beside it. Failures of the library go
 * to panic(); a Result tells of file errors alone.
 */
#include "base/hasher.h"

#include <array>
#include <cerrno>
#include <openssl/evp.h>

#include "base/panic.h"

namespace hasher {

namespace {

EVP_MD_CTX* evp(void* context) { return static_cast<EVP_MD_CTX*>(context); }

/// Fetched once: a look-up by name for every file costs more than hashing a small one.
const EVP_MD* sha256() {
  // A static is initialised once even when several threads arrive together; the pointer is kept
  // until the program ends.
  static const EVP_MD* const fetched = EVP_MD_fetch(nullptr, "SHA256", nullptr);
  return fetched;
}
const EVP_MD* md5() {
  static const EVP_MD* const fetched = EVP_MD_fetch(nullptr, "MD5", nullptr);
  return fetched;
}

/// The library refuses only when it is broken or out of memory: no data makes it fail.
void require(int succeeded) {
  if (succeeded != 1) panic("Digests do not work on this computer");
}

void begin(void* context, const EVP_MD* algorithm) {
  // A context that could not be allocated is null and stops here, before the library sees it.
  require(context != nullptr && EVP_DigestInit_ex2(evp(context), algorithm, nullptr) == 1);
}

// Leaves the context spent: it needs begin() before it can take more. SHA-256 gives 32 bytes and
// so 64 digits, MD5 16 and 32.
std::string end(void* context) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  unsigned int size = 0;
  require(EVP_DigestFinal_ex(evp(context), digest.data(), &size));
  return hex_lower({reinterpret_cast<const char*>(digest.data()), size});
}

std::string digest(std::string_view bytes, const EVP_MD* algorithm) {
  std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
  unsigned int size = 0;
  require(EVP_Digest(bytes.data(), bytes.size(), digest.data(), &size, algorithm, nullptr));
  return hex_lower({reinterpret_cast<const char*>(digest.data()), size});
}

/// A thread hashes many files, one after the other, with the same contexts.
Digester& digester() {
  thread_local Digester mine;
  return mine;
}

}  // namespace

std::string hex_lower(std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const char c : bytes) {
    // A char may be signed, and 0xE9 would then give a negative index. As 233 it gives 14 and 9,
    // so "e9".
    const auto byte = static_cast<unsigned char>(c);
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

std::string sha256_bytes(std::string_view bytes) { return digest(bytes, sha256()); }
std::string md5_bytes(std::string_view bytes) { return digest(bytes, md5()); }

FileHashes hash_bytes(std::string_view bytes) {
  // Relies on the thread's digester being empty between calls, which finish() sees to.
  digester().update(bytes);
  return digester().finish();
}

Result<FileHashes> hash_file(const OpenFile& file, uint64_t limit) {
  // Not the thread's shared digester: a return in the middle would leave half a file in that, to
  // be mixed into the next digest.
  Digester both;
  std::array<char, 65536> piece;
  uint64_t total = 0;
  for (;;) {
    const std::size_t size = TRY(files::read_piece(file, piece));
    if (size == 0) return both.finish();
    total += size;
    if (total > limit) return error::io(EFBIG);
    both.update({piece.data(), size});
  }
}

Result<std::string> sha256_file(const std::filesystem::path& path) {
  const OpenFile file = TRY(files::open_regular(path));
  Sha256 digest;
  std::array<char, 65536> piece;
  while (const std::size_t count = TRY(files::read_piece(file, piece))) digest.update({piece.data(), count});
  return digest.finish();
}

void Sha256::Free::operator()(void* context) const { EVP_MD_CTX_free(evp(context)); }

Sha256::Sha256() : context_(EVP_MD_CTX_new()) { begin(context_.get(), sha256()); }

void Sha256::update(std::string_view piece) {
  require(EVP_DigestUpdate(evp(context_.get()), piece.data(), piece.size()));
}

std::string Sha256::so_far() const {
  // Ending a digest spends its context, so a copy is ended and the original can go on.
  const std::unique_ptr<void, Free> copy(EVP_MD_CTX_new());
  require(EVP_MD_CTX_copy_ex(evp(copy.get()), evp(context_.get())));
  return end(copy.get());
}

std::string Sha256::finish() {
  std::string digest = end(context_.get());
  begin(context_.get(), sha256());
  return digest;
}

void Digester::Free::operator()(void* context) const { EVP_MD_CTX_free(evp(context)); }

Digester::Digester(bool with_md5) : md5_(with_md5 ? EVP_MD_CTX_new() : nullptr) {
  if (with_md5) begin(md5_.get(), md5());
}

void Digester::update(std::string_view piece) {
  sha256_.update(piece);
  if (md5_) require(EVP_DigestUpdate(evp(md5_.get()), piece.data(), piece.size()));
}

FileHashes Digester::finish() {
  FileHashes hashes{sha256_.finish(), md5_ ? end(md5_.get()) : ""};
  if (md5_) begin(md5_.get(), md5());
  return hashes;
}

}  // namespace hasher
