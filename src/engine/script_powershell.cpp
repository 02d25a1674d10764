#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "base/text.h"
#include "engine/script_comments.h"

namespace engine::script_text {

namespace {

enum class Kind : uint8_t { Code, Single, Double, SingleHere, DoubleHere };

struct State {
  Kind kind = Kind::Code;
  /// Code between "$(" and ")" in a double-quoted text.
  bool is_nested = false;
  /// Open parentheses.
  uint32_t depth = 0;
};

bool is_single_quote(char32_t c) { return c == '\'' || (c >= 0x2018 && c <= 0x201B); }
bool is_double_quote(char32_t c) { return c == '"' || (c >= 0x201C && c <= 0x201E); }

/// Elsewhere "#" and "@" are parts of a word, or begin something in some places only: behind ")" a word may
/// go on, as in "a$(b)#c".
bool begins_word(std::string_view text, std::size_t at) {
  if (at == 0) return true;
  std::size_t before = at - 1;
  while (before > 0 && (text[before] & 0xC0) == 0x80) --before;
  const char32_t character = text::next_character(text, before);
  return text::is_white_space(character) ||
         (character < 0x80 &&
          std::string_view("&(,;{|}").find(static_cast<char>(character)) != std::string_view::npos);
}

bool is_blank_up_to_line_end(std::string_view text, std::size_t at) {
  while (at < text.size() && text[at] != '\n') {
    if (!text::is_white_space(text::next_character(text, at))) return false;
  }
  return true;
}

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text), code_(text) {}

  std::optional<std::string> read() {
    for (skip_plain(); at_ < text_.size(); skip_plain()) {
      start_ = at_;
      character_ = text::next_character(text_, at_);
      behind_next_ = at_;
      next_ = at_ < text_.size() ? text::next_character(text_, behind_next_) : 0;
      const Kind kind = states_.back().kind;
      const bool is_plain = kind == Kind::Single || kind == Kind::SingleHere;
      if (!is_plain && character_ == '$' && next_ == '$') {
        take_next();  // a whole variable, whatever follows
        continue;
      }
      if (!is_plain && character_ == '$' && next_ == '{') {
        if (!skip_variable()) return std::nullopt;
        continue;
      }
      switch (kind) {
        case Kind::Code:
          if (!read_code()) return std::nullopt;
          break;
        case Kind::Single: end_quoted(is_single_quote); break;
        case Kind::SingleHere: end_here(is_single_quote); break;
        case Kind::Double:
          if (!read_expandable()) end_quoted(is_double_quote);
          break;
        case Kind::DoubleHere:
          if (!read_expandable()) end_here(is_double_quote);
          break;
      }
    }
    if (states_.size() > 1) return std::nullopt;
    return code_.finish();
  }

 private:
  using IsQuote = bool (*)(char32_t);

  /// Most of a script: whatever it stands in, nothing begins or ends with it.
  void skip_plain() {
    static constexpr auto kIsPlain = [] {
      std::array<bool, 256> plain{};
      std::fill_n(plain.begin(), 0x80, true);
      for (const unsigned char c : std::string_view("$#<@'\"()`")) plain[c] = false;
      return plain;
    }();
    while (at_ < text_.size() && kIsPlain[static_cast<unsigned char>(text_[at_])]) ++at_;
  }

  /// False for a comment without an end, and in doubt.
  bool read_code() {
    State& state = states_.back();
    const bool is_block = character_ == '<' && next_ == '#';
    const bool is_here_text = character_ == '@' && (is_single_quote(next_) || is_double_quote(next_)) &&
                              is_blank_up_to_line_end(text_, behind_next_);
    if ((character_ == '#' || is_block || is_here_text) &&
        (start_ == word_goes_on_ || !begins_word(text_, start_)))
      return false;
    if (character_ == '#') {
      take_comment(line_end(text_, start_));
    } else if (is_block) {
      const std::size_t end = text_.find("#>", start_ + 2);
      if (end == std::string_view::npos) return false;
      take_comment(end + 2);
    } else if (is_single_quote(character_)) {
      states_.push_back({Kind::Single});
    } else if (is_double_quote(character_)) {
      states_.push_back({Kind::Double});
    } else if (character_ == '(') {
      ++state.depth;
    } else if (character_ == ')') {
      if (state.depth > 0) --state.depth;
      else if (state.is_nested) states_.pop_back();
    } else if (is_here_text) {
      take_next();
      states_.push_back({is_single_quote(next_) ? Kind::SingleHere : Kind::DoubleHere});
    } else if (character_ == '`') {
      take_next();
      word_goes_on_ = at_;
    }
    return true;
  }

  /// In braces a variable's name may hold anything, quotes and "#" too. In doubt false: an escaped brace
  /// doesn't end it.
  bool skip_variable() {
    const std::size_t end = text_.find_first_of("}`", at_);
    if (end == std::string_view::npos || text_[end] == '`') return false;
    at_ = word_goes_on_ = end + 1;
    return true;
  }

  /// What a double-quoted text may hold beside plain characters.
  bool read_expandable() {
    if (character_ != '`' && !(character_ == '$' && next_ == '(')) return false;
    take_next();
    if (character_ == '$') states_.push_back({.kind = Kind::Code, .is_nested = true});
    return true;
  }

  /// Two quotes are one in the text.
  void end_quoted(IsQuote is_quote) {
    if (!is_quote(character_)) return;
    if (is_quote(next_)) take_next();
    else states_.pop_back();
  }

  void end_here(IsQuote is_quote) {
    if (!is_quote(character_) || next_ != '@' || !is_line_start(text_, start_)) return;
    take_next();
    states_.pop_back();
  }

  void take_next() { at_ = behind_next_; }
  void take_comment(std::size_t end) {
    code_.comment(start_, end);
    at_ = end;
  }

  std::string_view text_;
  CodeWriter code_;
  std::vector<State> states_ = {State{}};

  /// The character being read, the one behind it (0 at the end), and where they stand.
  char32_t character_ = 0;
  char32_t next_ = 0;
  std::size_t start_ = 0;
  std::size_t at_ = 0;
  std::size_t behind_next_ = 0;
  /// Behind the last escaped character or variable in braces: a word doesn't end there, whatever they end
  /// with.
  std::size_t word_goes_on_ = std::string_view::npos;
};

}  // namespace

std::optional<std::string> powershell_code(std::string_view text) { return Reader(text).read(); }

}  // namespace engine::script_text
