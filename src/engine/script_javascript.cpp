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

using namespace std::string_view_literals;

struct State {
  bool is_template = false;
  /// Code between "${" and "}" in a template.
  bool is_nested = false;
  /// Open braces.
  uint32_t depth = 0;
};

/// A "/" that begins no comment divides or begins a pattern, in which "/*" is no comment.
enum class Slash : uint8_t { Divides, BeginsPattern, Unclear };

constexpr std::array kBeforePattern = {
    "in"sv,     "do"sv,     "new"sv,    "void"sv,    "case"sv,    "else"sv,     "break"sv,    "throw"sv,
    "return"sv, "typeof"sv, "delete"sv, "default"sv, "extends"sv, "continue"sv, "debugger"sv, "instanceof"sv};
/// Some scripts use these as names.
constexpr std::array kUnclear = {"of"sv, "yield"sv, "await"sv};
/// What stands in parentheses behind these begins a statement.
constexpr std::array kBeforeStatement = {"if"sv, "for"sv, "while"sv, "with"sv};

template <std::size_t size>
bool is_one_of(std::string_view word, const std::array<std::string_view, size>& words) {
  return std::ranges::find(words, word) != words.end();
}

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
  /// False for something without an end, and in doubt.
  bool read_code() {
    const std::size_t start = at_;
    const char32_t character = text::next_character(text_, at_);
    const char next = at_ < text_.size() ? text_[at_] : '\0';
    if (character == '"' || character == '\'') {
      note_value();
      return skip_string(static_cast<char>(character));
    }
    if (character == '/' && next == '*') {
      const std::size_t end = text_.find("*/", start + 2);
      if (end == std::string_view::npos) return false;
      take_comment(start, end + 2);
    } else if (character == '/' && next == '/') {
      take_comment(start, line_end(text_, start));
    } else if (character == '/' && slash() != Slash::Divides) {
      if (slash() == Slash::Unclear) return false;
      note_value();
      return skip_pattern();
    } else if (character == '\\') {
      return false;  // a word with an escaped letter
    } else if (character >= 0x80 && !is_identifier(character) && !text::is_white_space(character)) {
      return false;  // some engines take it for white space or for a part of a word
    } else if (character == '`') {
      states_.push_back({.is_template = true});
    } else if (!text::is_white_space(character)) {
      count_parenthesis(character);
      count_brace(character);
      note_significant(character, start);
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
      before_last_ = last_ = 0;
      word_ = {};
    } else if (c == '`') {
      states_.pop_back();
      note_value();
    }
  }

  void count_brace(char32_t character) {
    State& state = states_.back();
    if (character == '{') ++state.depth;
    if (character != '}') return;
    if (state.depth > 0) --state.depth;
    else if (state.is_nested) states_.pop_back();
  }

  void count_parenthesis(char32_t character) {
    if (character == '(') {
      Slash behind = Slash::Divides;
      if (is_one_of(word_, kBeforeStatement)) behind = is_member() ? Slash::Unclear : Slash::BeginsPattern;
      if (is_one_of(word_, kUnclear)) behind = Slash::Unclear;
      behind_parentheses_.push_back(behind);
    }
    if (character != ')') return;
    behind_last_ = behind_parentheses_.empty() ? Slash::Unclear : behind_parentheses_.back();
    if (!behind_parentheses_.empty()) behind_parentheses_.pop_back();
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

  /// What a "/" here does.
  Slash slash() const {
    if (last_ == ')') return behind_last_;
    if (last_ == kValue || last_ == ']') return Slash::Divides;
    if (last_ == '}' || last_ == '.') return Slash::Unclear;
    if (last_ == before_last_ && (last_ == '+' || last_ == '-')) return Slash::Unclear;
    if (!is_identifier(last_)) return Slash::BeginsPattern;
    if (is_one_of(word_, kUnclear)) return Slash::Unclear;
    if (!is_one_of(word_, kBeforePattern)) return Slash::Divides;
    return is_member() ? Slash::Unclear : Slash::BeginsPattern;
  }

  /// Whether the last word may be the name of something's part, which can be any word.
  bool is_member() const { return before_word_ == '.' || before_word_ == '#'; }

  void note_significant(char32_t character, std::size_t start) {
    if (!is_identifier(character)) {
      word_ = {};
    } else if (!word_.empty() && word_.end() == text_.begin() + start) {
      word_ = {word_.data(), word_.size() + at_ - start};
    } else {
      word_ = text_.substr(start, at_ - start);
      before_word_ = last_;
    }
    before_last_ = std::exchange(last_, character);
  }
  void note_value() {
    before_last_ = std::exchange(last_, kValue);
    word_ = {};
  }

  void take_comment(std::size_t start, std::size_t end) {
    code_.comment(start, end);
    at_ = end;
  }

  std::string_view text_;
  CodeWriter code_;
  std::size_t at_ = 0;
  std::vector<State> states_ = {State{}};

  /// Stands for a text or a pattern among the last characters.
  static constexpr char32_t kValue = '"';
  /// The last two characters of code that are no white space; 0 for none.
  char32_t before_last_ = 0;
  char32_t last_ = 0;
  /// The identifier that ends with the last one, and what stands before it.
  std::string_view word_;
  char32_t before_word_ = 0;
  /// What a "/" does behind each open pair of parentheses, and behind the one closed last.
  std::vector<Slash> behind_parentheses_;
  Slash behind_last_ = Slash::Divides;
};

}  // namespace

std::optional<std::string> javascript_code(std::string_view text) { return Reader(text).read(); }

}  // namespace engine::script_text
