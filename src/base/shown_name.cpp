/*
 * Builds the form of a name that can stand in a sentence. shown_name() goes through it character
 * by character, spells out hidden ones as code points, repairs invalid UTF-8 and notes whether a
 * right-to-left character occurred. Only then does isolated() wrap the pieces in direction marks,
 * which the loop would spell out too if they were there earlier.
 */
#include "base/shown_name.h"

#include <fmt/format.h>

#include "base/text.h"

namespace text {

namespace {

constexpr std::string_view kIsolate = "\u2066";
constexpr std::string_view kEndIsolate = "\u2069";

bool is_between(char32_t first, char32_t character, char32_t last) {
  return first <= character && character <= last;
}

/// Control characters, and those that set the writing direction.
bool is_hidden(char32_t c) {
  return is_control_character(c) || c == 0x61C || c == 0x200E || c == 0x200F ||
         is_between(0x202A, c, 0x202E) || is_between(0x2066, c, 0x2069);
}

bool is_right_to_left(char32_t c) {
  return is_between(0x590, c, 0x8FF) || is_between(0xFB1D, c, 0xFDFF) || is_between(0xFE70, c, 0xFEFF) ||
         is_between(0x10800, c, 0x10FFF) || is_between(0x1E800, c, 0x1EFFF);
}

/// Each folder and the name by itself, with the separators before it: Arabic and Hebrew ones would change
/// places.
std::string isolated(std::string_view path) {
  constexpr std::string_view kSeparators = "/\\";
  std::string shown;
  while (!path.empty()) {
    // Skips leading separators, then runs to the next one: "a/b/" gives "a", "/b" and "/". Each
    // piece has at least one byte, so the loop ends.
    const std::size_t name = std::min(path.find_first_not_of(kSeparators), path.size());
    const std::size_t end = std::min(path.find_first_of(kSeparators, name), path.size());
    shown.append(kIsolate).append(path.substr(0, end)).append(kEndIsolate);
    path.remove_prefix(end);
  }
  return shown;
}

}  // namespace

std::string shown_name(std::string_view name) {
  std::string shown;
  bool turns = false;
  for (std::size_t at = 0; at < name.size();) {
    const std::size_t start = at;
    const char32_t character = next_character(name, at);
    turns = turns || is_right_to_left(character);
    // A line feed becomes "‹U+000A›".
    if (is_hidden(character)) shown += fmt::format("‹U+{:04X}›", static_cast<uint32_t>(character));
    else shown += valid_utf8(name.substr(start, at - start));
  }
  return turns ? isolated(shown) : shown;
}

}  // namespace text
