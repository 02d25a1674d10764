/*
 * Builds certificates byte by byte and checks what read_certificate makes of them. Small helpers
 * write single DER elements, Parts joins them in their fixed order, and a test replaces just the
 * part it is about. The tests go from a well-formed certificate over the choice and cleaning of
 * names to input that must be refused.
 */
#include <gmock/gmock.h>

#include "base/hasher.h"
#include "base/times.h"
#include "website_check/certificate.h"

namespace website_check {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Writes tag, length and content. Below 128 the length is one byte; from there on 0x82 announces
// two, so 300 becomes 82 01 2C. That is enough for up to 65535 bytes.
std::string element(int tag, const std::string& content) {
  const auto size = content.size();
  std::string head{static_cast<char>(tag)};
  if (size >= 0x80) head += {'\x82', static_cast<char>(size >> 8)};
  return head + static_cast<char>(size) + content;
}
std::string sequence(const std::string& content) { return element(0x30, content); }

/// An attribute of a name: 3 is the common name, 10 the organisation.
std::string attribute(char kind, const std::string& value, int tag = 0x0C) {
  return element(0x31, sequence(element(0x06, std::string{'\x55', '\x04', kind}) + element(tag, value)));
}

/// The parts of a certificate in the order in which they stand.
struct Parts {
  std::string version = element(0xA0, element(2, "\x02"));
  std::string issuer = attribute(10, "Trust") + attribute(3, "Trust R1");
  // Two digits for the year: 50 means 1950 and 49 means 2049, so the two defaults stand at both
  // ends of the range.
  std::string from = element(0x17, "500101000000Z");
  std::string until = element(0x17, "491231235959Z");
  std::string subject = attribute(3, "own.example");
  std::vector<std::string> names = {};

  std::string bytes() const {
    std::string general;
    // The names follow an entry of another type, an address, and their extension follows an
    // unrelated one. The reader has to step over both.
    for (const std::string& name : names) general += element(0x82, name);
    const std::string extension = sequence(element(6, "\x55\x1D\x11") + element(1, "\xFF") +
                                           element(4, sequence(element(0x87, "1234") + general)));
    return sequence(sequence(version + element(2, "\x01") + sequence("") + sequence(issuer) +
                             sequence(from + until) + sequence(subject) + sequence("key") +
                             element(0xA3, sequence(sequence(element(6, "\x55\x1D\x0F")) + extension))) +
                    "signature");
  }
};

Certificate read(const Parts& parts) { return read_certificate(parts.bytes()).value(); }

TEST(WebsiteCertificate, IsReadWithItsFacts) {
  const Parts parts{.names = {"a.example", "", "b.example"}};
  const Certificate certificate = read(parts);
  // The hash covers the whole certificate, signature included.
  EXPECT_EQ(certificate.sha256, hasher::sha256_bytes(parts.bytes()));
  EXPECT_EQ(certificate.issuer_org, "Trust");
  EXPECT_EQ(certificate.issuer_cn, "Trust R1");
  EXPECT_THAT(certificate.names, ElementsAre("a.example", "b.example"));
  EXPECT_EQ(certificate.not_before, times::parse_rfc3339_seconds("1950-01-01T00:00:00Z"));
  EXPECT_EQ(certificate.not_after, times::parse_rfc3339_seconds("2049-12-31T23:59:59Z"));
  EXPECT_FALSE(certificate.self_signed);
  // Tag 0x18 has a year of four digits, needed from 2050 on.
  EXPECT_EQ(read({.until = element(0x18, "99991231235959Z")}).not_after,
            times::parse_rfc3339_seconds("9999-12-31T23:59:59Z"));
  // Self-signed here means that issuer and subject are the same.
  EXPECT_TRUE(read({.issuer = attribute(3, "own.example")}).self_signed);
}

TEST(WebsiteCertificate, NamesAreFoundWhereTheyAre) {
  // Without names in the extension the common name of the subject takes their place. Otherwise at
  // most 20 are kept.
  EXPECT_THAT(read({}).names, ElementsAre("own.example"));
  EXPECT_THAT(read({.subject = ""}).names, IsEmpty());
  EXPECT_THAT(read({.names = std::vector<std::string>(25, "a")}).names, SizeIs(20));
  // Two bytes for each character, with the length given because of the zeros. D800 is half of a
  // pair and becomes the replacement character.
  const std::string utf16("\0T\0r\xD8\0\0x", 8);
  // The organisation is preferred and the common name stands in for it. An organisation of nothing
  // but blanks and invisible characters is skipped, broken UTF-8 is replaced, and 80 characters
  // are the limit.
  const std::pair<std::string, std::string> makers[] = {
      {attribute(3, "Only"), "Only"},
      {attribute(10, " \xE2\x80\x8B ") + attribute(10, "Second"), "Second"},
      {attribute(10, utf16, 0x1E), "Tr\xEF\xBF\xBDx"},
      {attribute(10, "a\xFF"), "a\xEF\xBF\xBD"},
      {attribute(10, std::string(100, 'x')), std::string(80, 'x')},
      {"", ""},
  };
  for (const auto& [issuer, name] : makers) EXPECT_EQ(read({.issuer = issuer}).issuer_org, name);
}

TEST(WebsiteCertificate, WhatIsNoneIsRefused) {
  const std::string good = Parts().bytes();
  ASSERT_TRUE(read_certificate(good));
  ASSERT_TRUE(read_certificate(Parts{.version = ""}.bytes()));
  // Cut off at any point, the certificate must be refused without reading past its end.
  for (std::size_t size = 0; size < good.size(); ++size) EXPECT_FALSE(read_certificate(good.substr(0, size)));
  // No seconds, an offset instead of Z, month 13, a blank among the digits, and no digits at all.
  for (const char* time : {"4912312359Z", "491231235959+0000", "491331235959Z", "49123123595 Z", "Z", ""})
    EXPECT_FALSE(read_certificate(Parts{.until = element(0x17, time)}.bytes())) << time;
  std::string endless = good;
  // The second byte begins the outermost length, and 0x80 there would mean a length left open,
  // which DER does not allow.
  endless[1] = '\x80';
  EXPECT_FALSE(read_certificate(endless));
}

TEST(WebsiteCertificate, NothingInvisibleIsShown) {
  // Control characters, marks that turn the direction of writing and the byte order mark vanish,
  // as do blanks at both ends. The dash is visible and stays.
  EXPECT_EQ(clean_name(" a\x01\x7F\xC2\x85z\xE2\x80\xAE\xE2\x81\xA6\xEF\xBB\xBF \xE2\x80\x93 b "),
            "az \xE2\x80\x93 b");
}

}  // namespace

}  // namespace website_check
