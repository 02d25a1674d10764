#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// Text is UTF-8. Nothing here depends on the user's locale.
namespace text {

/// Every byte sequence that is not valid UTF-8 becomes U+FFFD; valid text comes back unchanged.
std::string valid_utf8(std::string_view bytes);
bool is_valid_utf8(std::string_view bytes);

/// Which byte of each unit comes first.
enum class Utf16 { LowByteFirst, HighByteFirst };
/// Half a pair becomes U+FFFD; a last odd byte is left out.
std::string from_utf16(std::string_view bytes, Utf16 order);

/// Full Unicode lower-casing; the length in bytes may change.
std::string lower(std::string_view text);
/// Without Unicode white space at both ends.
std::string_view trim(std::string_view text);
/// A path as somebody typed or pasted it, without white space and one pair of quotes (' or ") around it. May
/// be empty.
std::string_view clean_pasted_path(std::string_view text);
/// The first `count` characters (Unicode scalar values, not bytes).
std::string_view first_characters(std::string_view text, std::size_t count);
/// The same as a text of its own, for records whose texts have at most so many characters.
std::string cut(const std::string& text, std::size_t longest);
std::optional<std::string> cut(const std::optional<std::string>& text, std::size_t longest);
std::size_t count_characters(std::string_view text);

/// What kind of character a Unicode code point is.
bool is_white_space(char32_t character);
bool is_control_character(char32_t character);
/// Reads the character at `at` and moves `at` behind it. Invalid bytes read as U+FFFD.
char32_t next_character(std::string_view text, std::size_t& at);

bool is_ascii_letter(char c);
bool is_ascii_digit(char c);
bool is_ascii_letter_or_digit(char c);
char ascii_lower(char c);
std::string ascii_lower(std::string_view text);
std::string ascii_upper(std::string_view text);
/// Equal but for the case of ASCII letters.
bool same_ignoring_case(std::string_view a, std::string_view b);

/// A number in decimal digits, with white space around it and a "+" allowed; nothing for any other text.
std::optional<uint64_t> parse_count(std::string_view text);
/// "18,204"
std::string grouped(uint64_t number);

}  // namespace text
