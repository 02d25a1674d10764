/*
 * Checks the encoding, encryption and digest helpers against known values and against each other.
 * What was encoded or sealed must come back unchanged, and altered input must give nothing rather
 * than wrong bytes. Work done in pieces or from a file must match the same work done on the whole
 * content in memory.
 */
#include "base/cipher.h"

#include <gtest/gtest.h>

#include "base/base64.h"
#include "base/hasher.h"
#include "private_folder.h"

namespace {

using namespace std::string_literals;

TEST(Base64, EveryTextHasOneForm) {
  // Lengths 0 to 4 cover every kind of padding, and the bytes beyond ASCII show that content need
  // not be text.
  for (const std::string& bytes :
       {""s, "f"s, "fo"s, "foo"s, "foob"s, "\0\xFF\x80"s, std::string(300, '\xFE')}) {
    EXPECT_EQ(base64::decode(base64::encode(bytes)), bytes);
  }
  EXPECT_EQ(base64::encode("fooba"), "Zm9vYmE=");
  // "QQ==" is the one form of "A". "QR==" would give the same byte but has leftover bits set, as
  // has "Zm9=". The rest have wrong padding, stray characters or the URL alphabet.
  for (const char* wrong :
       {"QR==", "QQ=", "QQ", "Q===", "====", "QQ==\n", "Q Q=", "Zm9=", "Zm9v=AAA", "Zm9_"}) {
    EXPECT_EQ(base64::decode(wrong), std::nullopt) << wrong;
  }
}

TEST(Cipher, OpensOnlyWhatItSealed) {
  const cipher::Key key = cipher::random_key();
  const cipher::Nonce nonce = cipher::random_nonce();
  const std::string sealed = cipher::seal(key, nonce, "a secret", "purpose");
  // Eight bytes of content and a tag of 16.
  EXPECT_EQ(sealed.size(), 8 + 16);
  EXPECT_EQ(cipher::open(key, nonce, sealed, "purpose"), "a secret");

  std::string changed = sealed;
  changed.front() ^= 1;
  EXPECT_EQ(cipher::open(key, nonce, changed, "purpose"), std::nullopt);
  EXPECT_EQ(cipher::open(key, nonce, sealed, "another"), std::nullopt);
  EXPECT_EQ(cipher::open(cipher::random_key(), nonce, sealed, "purpose"), std::nullopt);
  // Fifteen bytes cannot even hold the tag. Sealed empty content is just a tag, and must open as
  // empty text, not as a failure.
  EXPECT_EQ(cipher::open(key, nonce, sealed.substr(0, 15), "purpose"), std::nullopt);
  EXPECT_EQ(cipher::open(key, nonce, cipher::seal(key, nonce, "")), "");
}

TEST(Cipher, PiecesGiveTheSameAsTheWhole) {
  const cipher::Key key = cipher::random_key();
  const cipher::Nonce nonce = cipher::random_nonce();
  // Room for 3 + 7 bytes; the second piece goes in at offset 3, and the tag follows at the end, as
  // seal() lays it out.
  std::string pieces(10, '\0');
  cipher::Stream stream = cipher::Stream::sealer(key, nonce);
  stream.update("one", pieces.data());
  stream.update("two and", pieces.data() + 3);
  const cipher::Tag tag = stream.tag();
  pieces.append(reinterpret_cast<const char*>(tag.data()), tag.size());
  EXPECT_EQ(pieces, cipher::seal(key, nonce, "onetwo and"));
}

TEST(Hasher, DigestsOfKnownContent) {
  const hasher::FileHashes abc = hasher::hash_bytes("abc");
  EXPECT_EQ(abc.sha256, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(abc.md5, "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(hasher::sha256_bytes("abc"), abc.sha256);
  // The s suffix keeps the leading zero byte, which a plain C string would end at.
  EXPECT_EQ(hasher::hex_lower("\x00\x0f\xa0\xff"s), "000fa0ff");
}

TEST(Hasher, AFileGivesTheDigestsOfItsContent) {
  const PrivateFolder folder;
  const std::string content(65537, 'x');
  ASSERT_TRUE(files::replace(folder.path() / "file", content).ok());
  const auto hash = [&](uint64_t limit) {
    return hasher::hash_file(*files::open_regular(folder.path() / "file"), limit);
  };
  // A limit equal to the size is enough; one byte less fails with EFBIG. The file is opened anew
  // for each call, so both read from its start.
  EXPECT_EQ(*hash(65537), hasher::hash_bytes(content));
  EXPECT_EQ(hash(65536).error().system_error, EFBIG);
}

}  // namespace
