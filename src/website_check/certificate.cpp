/*
 * Reads the few fields that a website check needs out of a DER certificate. read_certificate()
 * steps through the nested elements in their fixed order with Reader, whose views point into the
 * caller's bytes, so nothing is copied until a name becomes text. Such text goes through
 * clean_name(). A fault in the required fields gives no certificate, while one inside the names
 * only leaves names out. No signature is checked here, so the fields are merely what the bytes
 * claim.
 */
#include "website_check/certificate.h"

#include <algorithm>
#include <cstdint>

#include "base/hasher.h"
#include "base/text.h"

namespace website_check {

namespace {

using std::chrono::sys_seconds;

constexpr std::size_t kMostNames = 20;
constexpr std::size_t kLongestName = 80;

// Object identifiers, as their bytes.
constexpr std::string_view kCommonName = "\x55\x04\x03";
constexpr std::string_view kOrganisation = "\x55\x04\x0A";
constexpr std::string_view kAlternativeNames = "\x55\x1D\x11";

// Whole first bytes of an element, with the bits for class and nesting, so they are compared
// without masking.
enum Tag : uint8_t {
  kInteger = 0x02,
  kOctetString = 0x04,
  kObjectIdentifier = 0x06,
  kUtcTime = 0x17,
  kGeneralizedTime = 0x18,
  kBmpString = 0x1E,
  kSequence = 0x30,
  kDnsName = 0x82,
  kVersion = 0xA0,
  kExtensions = 0xA3,
};

struct Element {
  uint8_t tag = 0;
  std::string_view content;
};

/// Takes one element after the other from the front of some bytes.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  std::string_view rest() const { return rest_; }

  /// Nothing at the end and at the first fault, behind which nothing can be read.
  std::optional<Element> next() {
    // A char may be signed: without the cast 0x82 could become a negative number and spoil the
    // length.
    const auto byte = [this](std::size_t at) { return static_cast<uint8_t>(rest_[at]); };
    if (rest_.size() < 2) return end();
    std::size_t begin = 2;
    std::size_t length = byte(1);
    // From 0x80 on, the low seven bits count the length bytes that follow: 30 82 01 0A has two of
    // them, which give 0x010A, so 266 bytes of content from offset 4. 0x80 itself counts none and
    // is refused.
    if (length >= 0x80) {
      const std::size_t count = length & 0x7F;
      if (count < 1 || count > 4 || rest_.size() < begin + count) return end();
      length = 0;
      for (std::size_t i = 0; i < count; ++i) length = length << 8 | byte(begin + i);
      begin += count;
    }
    // begin is never beyond the size here, so the subtraction can't wrap around.
    if (length > rest_.size() - begin) return end();
    const Element element{byte(0), rest_.substr(begin, length)};
    rest_.remove_prefix(begin + length);
    return element;
  }

  /// The next element's content, when it has this tag.
  std::optional<std::string_view> expect(Tag tag) {
    // The element is used up even when its tag is another one, so a caller can't try a second tag
    // on it.
    const std::optional<Element> element = next();
    return element && element->tag == tag ? std::optional(element->content) : std::nullopt;
  }

 private:
  std::nullopt_t end() {
    rest_ = {};
    return std::nullopt;
  }

  std::string_view rest_;
};

/// "20250301101530Z" and nothing else; a year of two digits lies between 1950 and 2049.
std::optional<sys_seconds> read_time(const std::optional<Element>& element) {
  if (!element || (element->tag != kUtcTime && element->tag != kGeneralizedTime)) return std::nullopt;
  std::string text(element->content);
  // Text order decides the century: "490101000000Z" sorts before "50" and becomes 2049, while
  // "500101000000Z" is longer than "50", sorts after it and becomes 1950.
  if (element->tag == kUtcTime) text.insert(0, text < "50" ? "20" : "19");
  // Checked before number() is used, since stoi() throws on text without digits.
  const bool is_whole = text.size() == 15 && text.back() == 'Z' &&
                        std::all_of(text.begin(), text.end() - 1, text::is_ascii_digit);
  if (!is_whole) return std::nullopt;
  const auto number = [&](std::size_t at, std::size_t count) { return std::stoi(text.substr(at, count)); };
  const std::chrono::year_month_day date{std::chrono::year(number(0, 4)),
                                         std::chrono::month(static_cast<unsigned>(number(4, 2))),
                                         std::chrono::day(static_cast<unsigned>(number(6, 2)))};
  const int hour = number(8, 2), minute = number(10, 2), second = number(12, 2);
  // Second 60 is let through for leap seconds and runs over into the next minute.
  if (!date.ok() || hour > 23 || minute > 59 || second > 60) return std::nullopt;
  return std::chrono::sys_days(date) + std::chrono::hours(hour) + std::chrono::minutes(minute) +
         std::chrono::seconds(second);
}

std::string read_text(const Element& element) {
  if (element.tag != kBmpString) return clean_name(element.content);
  return clean_name(text::from_utf16(element.content, text::Utf16::HighByteFirst));
}

/// The first value of this kind in a maker's or an owner's name that can be shown; empty when there is none.
std::string find_in_name(std::string_view name, std::string_view wanted) {
  Reader parts(name);
  while (const std::optional<Element> part = parts.next()) {
    Reader attributes(part->content);
    while (const std::optional<Element> attribute = attributes.next()) {
      if (attribute->tag != kSequence) continue;
      Reader fields(attribute->content);
      // A missing identifier compares unequal too, so a broken attribute is skipped.
      if (fields.expect(kObjectIdentifier) != wanted) continue;
      const std::optional<Element> value = fields.next();
      if (!value) return "";
      if (std::string text = read_text(*value); !text.empty()) return text;
    }
  }
  return "";
}

void add_dns_names(std::string_view extension, std::vector<std::string>& names) {
  Reader fields(extension);
  if (fields.expect(kObjectIdentifier) != kAlternativeNames) return;
  std::optional<Element> field = fields.next();
  while (field && field->tag != kOctetString) field = fields.next();  // such as whether it is critical
  if (!field) return;
  // The octet string wraps another sequence. If that is broken, the reader is empty and gives no
  // names.
  Reader general_names(Reader(field->content).expect(kSequence).value_or(""));
  while (const std::optional<Element> name = general_names.next()) {
    if (name->tag != kDnsName || names.size() >= kMostNames) continue;
    if (std::string text = read_text(*name); !text.empty()) names.push_back(std::move(text));
  }
}

/// From what follows the owner's name.
std::vector<std::string> alternative_names(Reader rest) {
  // The reader came by value, so the caller's place in the bytes stays. The public key and
  // whatever else stands before the extensions is skipped.
  std::vector<std::string> names;
  std::optional<Element> element = rest.next();
  while (element && element->tag != kExtensions) element = rest.next();
  if (!element) return names;
  Reader extensions(Reader(element->content).expect(kSequence).value_or(""));
  while (const std::optional<Element> extension = extensions.next()) {
    if (extension->tag == kSequence) add_dns_names(extension->content, names);
  }
  return names;
}

}  // namespace

std::optional<Certificate> read_certificate(std::string_view bytes) {
  const auto whole = Reader(bytes).expect(kSequence);
  const auto signed_part = whole ? Reader(*whole).expect(kSequence) : std::nullopt;
  if (!signed_part) return std::nullopt;
  Reader fields(*signed_part);
  // The version is optional; left in place it would be read as the serial number and fail the tag
  // check.
  if (signed_part->starts_with(static_cast<char>(kVersion))) fields.next();
  if (!fields.expect(kInteger) || !fields.expect(kSequence)) return std::nullopt;  // serial number, algorithm
  const auto issuer = fields.expect(kSequence);
  const auto validity = issuer ? fields.expect(kSequence) : std::nullopt;
  const auto subject = validity ? fields.expect(kSequence) : std::nullopt;
  if (!subject) return std::nullopt;
  Reader times(*validity);
  const auto not_before = read_time(times.next());
  const auto not_after = read_time(times.next());
  if (!not_before || !not_after) return std::nullopt;

  // self_signed compares the bytes of both names; it does not look at a signature.
  Certificate certificate{.sha256 = hasher::sha256_bytes(bytes),
                          .issuer_org = find_in_name(*issuer, kOrganisation),
                          .issuer_cn = find_in_name(*issuer, kCommonName),
                          .names = alternative_names(fields),
                          .not_before = *not_before,
                          .not_after = *not_after,
                          .self_signed = issuer == subject};
  // After these two lines either both names are filled or both are empty.
  if (certificate.issuer_org.empty()) certificate.issuer_org = certificate.issuer_cn;
  if (certificate.issuer_cn.empty()) certificate.issuer_cn = certificate.issuer_org;
  // The owner's common name counts only when no alternative name could be used.
  if (certificate.names.empty()) {
    if (std::string name = find_in_name(*subject, kCommonName); !name.empty())
      certificate.names.push_back(std::move(name));
  }
  return certificate;
}

std::string clean_name(std::string_view name) {
  const auto is_left_out = [](char32_t c) {
    return text::is_control_character(c) || (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
           (c >= 0x2060 && c <= 0x2069) || c == 0xFEFF;
  };
  // Made valid first, since the loop below steps by whole characters.
  const std::string valid = text::valid_utf8(name);
  std::string clean;
  std::size_t count = 0;
  for (std::size_t at = 0; at < valid.size() && count < kLongestName;) {
    const std::size_t start = at;
    // next_character() has moved the position on by now, so skipping can't loop for ever. What is
    // left out does not count toward the 80.
    if (is_left_out(text::next_character(valid, at))) continue;
    clean.append(valid, start, at - start);
    ++count;
  }
  return std::string(text::trim(clean));
}

}  // namespace website_check
