#pragma once

#include <string_view>

#include "base/text.h"

/// What scrubbing a text has to tell apart in it.
namespace text {

inline bool is_one_of(char c, std::string_view characters) {
  return characters.find(c) != std::string_view::npos;
}
inline bool is_slash(char c) { return c == '/' || c == '\\'; }

/// How many bytes of white space stand at `at`: one character or none.
inline std::size_t white_space(std::string_view text, std::size_t at) {
  std::size_t next = at;
  return at < text.size() && text::is_white_space(text::next_character(text, next)) ? next - at : 0;
}

/// Where the run of bytes that belong together, from `at` on, ends.
template <class Belongs>
std::size_t end_of_run(std::string_view text, std::size_t at, Belongs belongs) {
  while (at < text.size() && belongs(text[at])) ++at;
  return at;
}

inline std::size_t end_of_word(std::string_view text, std::size_t at) {
  while (at < text.size() && white_space(text, at) == 0) ++at;
  return at;
}

}  // namespace text
