/*
 * Checks, converts and measures UTF-8 text, with no state kept between calls. What works by
 * characters steps through the bytes with next_character(), which reads a broken sequence as
 * U+FFFD; trimming, cutting and counting are loops around it. ICU does the decoding, the UTF-16
 * conversion and the lower-casing beyond ASCII. The functions that return a view point into the
 * caller's text, which must outlive it.
 */
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/stringoptions.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include "base/panic.h"

namespace text {

std::string valid_utf8(std::string_view bytes) {
  if (is_valid_utf8(bytes)) return std::string(bytes);
  std::string valid;
  // The result can be longer than the input, since one invalid byte grows to three.
  valid.reserve(bytes.size() + 8);
  for (std::size_t at = 0; at < bytes.size();) {
    const std::size_t start = at;
    const char32_t character = next_character(bytes, at);
    // A real U+FFFD in the text and an invalid sequence both end as the same three bytes.
    if (character == 0xFFFD) valid += "\xEF\xBF\xBD";
    else valid += bytes.substr(start, at - start);
  }
  return valid;
}

bool is_valid_utf8(std::string_view bytes) {
  const auto length = static_cast<int64_t>(bytes.size());
  for (int64_t at = 0; at < length;) {
    if (static_cast<unsigned char>(bytes[at]) < 0x80) {
      ++at;
      continue;
    }
    UChar32 character = 0;
    U8_NEXT(bytes.data(), at, length, character);
    // U8_NEXT moves `at` on and gives a negative value for a sequence that is not well-formed.
    if (character < 0) return false;
  }
  return true;
}

std::string from_utf16(std::string_view bytes, Utf16 order) {
  std::u16string units(bytes.size() / 2, u'\0');
  for (std::size_t i = 0; i < units.size(); ++i) {
    const auto first = static_cast<unsigned char>(bytes[2 * i]);
    const auto second = static_cast<unsigned char>(bytes[2 * i + 1]);
    // The bytes 41 00 make 0x0041 with the low byte first, and 0x4100 with the high byte first.
    units[i] =
        static_cast<char16_t>(order == Utf16::LowByteFirst ? first | second << 8 : first << 8 | second);
  }
  std::string text;
  text.reserve(units.size());
  // This UnicodeString only refers to `units`, which must stay alive and unchanged during the
  // call; `false` says that no terminating zero is promised.
  icu::UnicodeString(false, units.data(), static_cast<int32_t>(units.size())).toUTF8String(text);
  return text;
}

std::string lower(std::string_view text) {
  if (std::all_of(text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; })) {
    return ascii_lower(text);
  }
  std::string lowered;
  // The size is only a hint for reserving: "İ" takes two bytes, its lower-case form three.
  icu::StringByteSink<std::string> sink(&lowered, static_cast<int32_t>(text.size()));
  UErrorCode status = U_ZERO_ERROR;
  icu::CaseMap::utf8ToLower("", 0, text, sink, nullptr, status);
  if (U_FAILURE(status)) panic("lower-casing failed: {}", u_errorName(status));
  return lowered;
}

std::string_view trim(std::string_view text) {
  std::size_t start = 0;
  while (start < text.size()) {
    // Reads ahead on a copy, so that `start` stays before the first character that is not white
    // space.
    std::size_t next = start;
    if (!is_white_space(next_character(text, next))) break;
    start = next;
  }
  // UTF-8 is read forwards here, so the end is found by remembering where the last visible
  // character stopped. With " a b " `start` is 1 and `end` goes to 2, then to 4, which leaves "a
  // b".
  std::size_t end = start;
  for (std::size_t at = start; at < text.size();) {
    if (!is_white_space(next_character(text, at))) end = at;
  }
  return text.substr(start, end - start);
}

std::string_view clean_pasted_path(std::string_view text) {
  text = trim(text);
  // At least two bytes, or a lone quote would count as both the opening and the closing one.
  const bool is_quoted =
      text.size() >= 2 && (text.front() == '"' || text.front() == '\'') && text.back() == text.front();
  return is_quoted ? trim(text.substr(1, text.size() - 2)) : text;
}

// A text with fewer characters comes back whole. The cut falls between characters: one character
// of "äb" is two bytes.
std::string_view first_characters(std::string_view text, std::size_t count) {
  std::size_t at = 0;
  while (at < text.size() && count-- > 0) next_character(text, at);
  return text.substr(0, at);
}

std::string cut(const std::string& text, std::size_t longest) {
  return std::string(first_characters(text, longest));
}

std::optional<std::string> cut(const std::optional<std::string>& text, std::size_t longest) {
  return text ? std::optional(cut(*text, longest)) : std::nullopt;
}

std::size_t count_characters(std::string_view text) {
  std::size_t count = 0;
  for (std::size_t at = 0; at < text.size(); ++count) next_character(text, at);
  return count;
}

bool is_white_space(char32_t character) {
  if (character < 0x80) return character == ' ' || (character >= '\t' && character <= '\r');
  return u_isUWhiteSpace(static_cast<UChar32>(character));
}

bool is_control_character(char32_t character) {
  return character < 0x20 || (character >= 0x7F && character < 0xA0);
}

// `at` must be less than the size of the text. Each call moves it by at least one byte, also over
// invalid ones, and the loops in this namespace rely on that to end.
char32_t next_character(std::string_view text, std::size_t& at) {
  const auto byte = static_cast<unsigned char>(text[at]);
  if (byte < 0x80) {
    ++at;
    return byte;
  }
  UChar32 character = 0;
  auto position = static_cast<int64_t>(at);
  U8_NEXT(text.data(), position, static_cast<int64_t>(text.size()), character);
  at = static_cast<std::size_t>(position);
  return character < 0 ? 0xFFFD : static_cast<char32_t>(character);
}

bool is_ascii_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool is_ascii_digit(char c) { return c >= '0' && c <= '9'; }
bool is_ascii_letter_or_digit(char c) { return is_ascii_letter(c) || is_ascii_digit(c); }

// Bytes outside A to Z stay as they are, so a longer UTF-8 sequence is never damaged.
char ascii_lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

std::string ascii_lower(std::string_view text) {
  std::string lowered(text);
  for (char& c : lowered) c = ascii_lower(c);
  return lowered;
}

bool same_ignoring_case(std::string_view a, std::string_view b) {
  return a.size() == b.size() && ascii_lower(a) == ascii_lower(b);
}

std::string ascii_upper(std::string_view text) {
  std::string raised(text);
  for (char& c : raised) {
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  }
  return raised;
}

std::optional<uint64_t> parse_count(std::string_view text) {
  text = trim(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  uint64_t count = 0;
  const char* const end = text.data() + text.size();
  const auto [read_to, failure] = std::from_chars(text.data(), end, count);
  // from_chars takes no sign for an unsigned number, so "-1" and "++1" fail, as do an empty text
  // and a number beyond 64 bits. Comparing with `end` refuses "12a".
  return failure == std::errc() && read_to == end ? std::optional(count) : std::nullopt;
}

std::string grouped(uint64_t number) {
  std::string digits = std::to_string(number);
  // Goes from the back, so that an inserted comma doesn't shift the places still to come: 1234567
  // becomes "1234,567", then "1,234,567".
  for (std::size_t end = digits.size(); end > 3; end -= 3) digits.insert(end - 3, ",");
  return digits;
}

}  // namespace text
