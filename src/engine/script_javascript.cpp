#include <algorithm>
#include <array>
#include <cstdint>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

#include "base/text.h"
#include "engine/script_comments.h"

namespace engine::script_text {

namespace {

struct State {
  bool is_template = false;
  /// Code between "${" and "}" in a template.
  bool is_nested = false;
  /// Open braces.
  uint32_t depth = 0;
};

/// Behind these words "/" begins a pattern; behind every other one it divides.
constexpr std::array<std::string_view, 14> kBeforePattern = {
    "in",    "of",    "do",    "new",    "void",   "case",   "else",
    "throw", "yield", "await", "return", "typeof", "delete", "instanceof"};

bool is_identifier(char32_t c) {
  if (c < 0x80) return text::is_ascii_letter_or_digit(static_cast<char>(c)) || c == '_' || c == '$';
  const auto character = static_cast<UChar32>(c);
  return u_isUAlphabetic(character) || (U_GET_GC_MASK(character) & U_GC_N_MASK) != 0;
}

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text), code_(text) {}

  std::optional<std::string> read() {
    while (at_ < text_.size()) {
      if (states_.back().is_template) read_template();
      else if (!read_code()) return std::nullopt;
    }
    if (states_.size() > 1) return std::nullopt;
    return code_.finish();
  }

 private:
  /// False for something without an end.
  bool read_code() {
    const std::size_t start = at_;
    const char32_t character = text::next_character(text_, at_);
    const char next = at_ < text_.size() ? text_[at_] : '\0';
    if (character == '"' || character == '\'') {
      set_significant(0, character);
      return skip_string(static_cast<char>(character));
    }
    if (character == '/' && next == '*') {
      const std::size_t end = text_.find("*/", start + 2);
      if (end == std::string_view::npos) return false;
      take_comment(start, end + 2);
    } else if (character == '/' && next == '/') {
      take_comment(start, line_end(text_, start));
    } else if (character == '/' && begins_pattern()) {
      set_significant('/', ')');
      return skip_pattern();
    } else if (character == '`') {
      states_.push_back({.is_template = true});
    } else if (!text::is_white_space(character)) {
      note_significant(character, text_.substr(start, at_ - start));
      count_brace(character);
    }
    return true;
  }

  void read_template() {
    const char c = text_[at_++];
    if (c == '\\') {
      ++at_;
    } else if (c == '$' && at_ < text_.size() && text_[at_] == '{') {
      ++at_;
      states_.push_back({.is_nested = true});
    } else if (c == '`') {
      states_.pop_back();
      set_significant(0, '`');
    }
  }

  void count_brace(char32_t character) {
    State& state = states_.back();
    if (character == '{') ++state.depth;
    if (character != '}') return;
    if (state.depth > 0) --state.depth;
    else if (state.is_nested) states_.pop_back();
  }

  bool skip_string(char quote) {
    for (; at_ < text_.size() && text_[at_] != '\n'; ++at_) {
      if (text_[at_] == quote) {
        ++at_;
        return true;
      }
      if (text_[at_] == '\\') ++at_;
    }
    return false;
  }

  bool skip_pattern() {
    bool is_class = false;
    for (; at_ < text_.size() && text_[at_] != '\n'; ++at_) {
      const char c = text_[at_];
      if (c == '/' && !is_class) {
        ++at_;
        return true;
      }
      if (c == '[') is_class = true;
      if (c == ']') is_class = false;
      if (c == '\\') ++at_;
    }
    return false;
  }

  /// Whether a "/" here begins a pattern; otherwise it divides.
  bool begins_pattern() const {
    if (last_ == 0) return true;
    if (last_ == before_last_ && (last_ == '+' || last_ == '-')) return false;
    if (is_identifier(last_))
      return std::find(kBeforePattern.begin(), kBeforePattern.end(), word_) != kBeforePattern.end();
    return std::u32string_view(U"\"')]`}").find(last_) == std::u32string_view::npos;
  }

  void note_significant(char32_t character, std::string_view bytes) {
    if (!is_identifier(character) || !is_identifier(last_)) word_.clear();
    if (is_identifier(character)) word_ += bytes;
    before_last_ = std::exchange(last_, character);
  }
  void set_significant(char32_t before_last, char32_t last) {
    before_last_ = before_last;
    last_ = last;
    word_.clear();
  }

  void take_comment(std::size_t start, std::size_t end) {
    code_.comment(start, end);
    at_ = end;
  }

  std::string_view text_;
  CodeWriter code_;
  std::size_t at_ = 0;
  std::vector<State> states_ = {State{}};

  /// The last two characters of code that are no white space; 0 for none.
  char32_t before_last_ = 0;
  char32_t last_ = 0;
  /// The identifier that ends with the last one.
  std::string word_;
};

}  // namespace

std::optional<std::string> javascript_code(std::string_view text) { return Reader(text).read(); }

}  // namespace engine::script_text
