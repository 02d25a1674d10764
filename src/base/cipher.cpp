/*
 * Seals and opens with AES-256-GCM through OpenSSL. seal() and open() run a whole text through the
 * same Stream that serves content in pieces: the constructor takes key, nonce and associated data,
 * update() takes the pieces in order, and tag() or verify() ends it. One stream serves one message
 * in one direction. A failing library call ends in a panic, while a tag that does not verify is an
 * ordinary answer.
 */
#include "base/cipher.h"

#include <openssl/evp.h>

#include "base/panic.h"
#include "base/random.h"

namespace cipher {

namespace {

EVP_CIPHER_CTX* evp(void* context) { return static_cast<EVP_CIPHER_CTX*>(context); }

// Fetched once, as a lookup for every stream would be slow, and never freed, since streams may
// need it until the program ends. Should the fetch give nullptr, setting up the first stream
// panics.
const EVP_CIPHER* aes_256_gcm() {
  static const EVP_CIPHER* const fetched = EVP_CIPHER_fetch(nullptr, "AES-256-GCM", nullptr);
  return fetched;
}

const unsigned char* bytes(const auto& data) { return reinterpret_cast<const unsigned char*>(data.data()); }

/// The library refuses only when it is broken or out of memory: no data makes it fail.
void require(int succeeded) {
  if (succeeded != 1) panic("The cipher does not work on this computer");
}

}  // namespace

Key random_key() {
  Key key;
  fill_random(key);
  return key;
}

Nonce random_nonce() {
  Nonce nonce;
  fill_random(nonce);
  return nonce;
}

std::string seal(const Key& key, const Nonce& nonce, std::string_view plain, std::string_view associated) {
  std::string sealed(plain.size(), '\0');
  Stream stream = Stream::sealer(key, nonce, associated);
  stream.update(plain, sealed.data());
  // The cipher text is as long as the plain text, so 5 bytes become 21 with the tag.
  return sealed.append(bytes_of(stream.tag()));
}

std::optional<std::string> open(const Key& key, const Nonce& nonce, std::string_view sealed,
                                std::string_view associated) {
  // Anything shorter has no whole tag, and the subtraction below would wrap around.
  if (sealed.size() < sizeof(Tag)) return std::nullopt;
  const std::string_view body = sealed.substr(0, sealed.size() - sizeof(Tag));
  const auto tag = from_bytes<Tag>(sealed.substr(body.size()));

  std::string plain(body.size(), '\0');
  Stream stream = Stream::opener(key, nonce, associated);
  stream.update(body, plain.data());
  // The text is already deciphered here, but it leaves this function only once the tag has
  // verified.
  if (!stream.verify(*tag)) return std::nullopt;
  return plain;
}

void Stream::Free::operator()(void* context) const { EVP_CIPHER_CTX_free(evp(context)); }

Stream::Stream(const Key& key, const Nonce& nonce, std::string_view associated, bool sealing)
    : context_(EVP_CIPHER_CTX_new()) {
  // The check for nullptr comes first, so that a context that could not be made is never used. The
  // nonce's 12 bytes are the length GCM expects by default.
  require(context_ != nullptr && EVP_CipherInit_ex2(evp(context_.get()), aes_256_gcm(), bytes(key),
                                                    bytes(nonce), sealing ? 1 : 0, nullptr) == 1);
  int length = 0;
  if (associated.empty()) return;
  // With nullptr as output, the bytes only count towards the tag. GCM needs them before the first
  // piece of content.
  require(EVP_CipherUpdate(evp(context_.get()), nullptr, &length, bytes(associated),
                           static_cast<int>(associated.size())));
}

Stream Stream::sealer(const Key& key, const Nonce& nonce, std::string_view associated) {
  return Stream(key, nonce, associated, true);
}
Stream Stream::opener(const Key& key, const Nonce& nonce, std::string_view associated) {
  return Stream(key, nonce, associated, false);
}

void Stream::update(std::string_view piece, char* out) {
  int written = 0;
  require(EVP_CipherUpdate(evp(context_.get()), reinterpret_cast<unsigned char*>(out), &written, bytes(piece),
                           static_cast<int>(piece.size())));
}

Tag Stream::tag() {
  Tag tag;
  int written = 0;
  // The tag exists only after this call, which has no bytes left to write in GCM.
  require(EVP_CipherFinal_ex(evp(context_.get()), nullptr, &written));
  require(EVP_CIPHER_CTX_ctrl(evp(context_.get()), EVP_CTRL_AEAD_GET_TAG, static_cast<int>(tag.size()),
                              tag.data()));
  return tag;
}

bool Stream::verify(const Tag& tag) {
  Tag expected = tag;
  int written = 0;
  require(EVP_CIPHER_CTX_ctrl(evp(context_.get()), EVP_CTRL_AEAD_SET_TAG, static_cast<int>(expected.size()),
                              expected.data()));
  // Not passed to require(): here a failure is how the library reports a tag that does not match.
  return EVP_CipherFinal_ex(evp(context_.get()), nullptr, &written) == 1;
}

}  // namespace cipher
