/*
 * Reads JSON text into a Json tree by recursive descent, and finds the place of an entry in a
 * list. The readers share one cursor, at_: each begins where it stands and moves it past what it
 * took, never back. value() chooses a reader by the first character, and array() and object() call
 * value() again for what they hold. The first failure ends the parse, and its message gives the
 * line and column where the cursor stood then.
 */
#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <unordered_set>

#include "base/json.h"
#include "base/text.h"

namespace {

// Bounds the recursion, and so the stack that nested text can use up. The outermost list counts as
// 1: 128 nested lists pass, the 129th is refused.
constexpr int kDeepest = 128;

class Parser {
 public:
  explicit Parser(std::string_view text) : text_(text) {}

  Result<Json> document() {
    Json value = TRY(this->value(0));
    skip_blanks();
    if (at_ < text_.size()) return wrong("trailing characters");
    return value;
  }

  std::string place_of_entry(std::size_t index) {
    take('[');
    while (index-- > 0) {
      value(1).ignore();
      take(',');
    }
    skip_blanks();
    return place();
  }

 private:
  // Columns count bytes, not characters, so a two-byte letter earlier in the line moves the column
  // by two.
  std::string place() const {
    const std::string_view before = text_.substr(0, std::min(at_, text_.size()));
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const std::size_t line_start = before.rfind('\n') == std::string_view::npos ? 0 : before.rfind('\n') + 1;
    return fmt::format("line {} column {}", line, at_ - line_start + 1);
  }

  AppError wrong(std::string_view what) const {
    return error::serialization(fmt::format("{} at {}", what, place()));
  }

  void skip_blanks() {
    while (at_ < text_.size() && std::string_view(" \t\n\r").find(text_[at_]) != std::string_view::npos)
      ++at_;
  }

  // Skips blanks even when it then returns false, so callers can try one character after another,
  // as with `,` and then `]`.
  bool take(char expected) {
    skip_blanks();
    if (at_ >= text_.size() || text_[at_] != expected) return false;
    ++at_;
    return true;
  }

  Result<Json> word(std::string_view expected, Json value) {
    if (text_.substr(at_, expected.size()) != expected) return wrong("expected value");
    at_ += expected.size();
    return value;
  }

  Result<Json> value(int depth) {
    skip_blanks();
    if (at_ >= text_.size()) return wrong("unexpected end");
    // From here on a character stands at at_; number() and string() rely on that without a check
    // of their own.
    switch (text_[at_]) {
      case '{': return object(depth + 1);
      case '[': return array(depth + 1);
      case '"': return Json(TRY(string()));
      case 't': return word("true", true);
      case 'f': return word("false", false);
      case 'n': return word("null", nullptr);
      default: return number();
    }
  }

  Result<Json> array(int depth) {
    if (depth > kDeepest) return wrong("too many levels");
    ++at_;
    Json::Array items;
    // Only an empty list may close here. After a comma value() must succeed, so "[1,]" fails.
    if (take(']')) return Json(std::move(items));
    do {
      items.push_back(TRY(value(depth)));
    } while (take(','));
    if (!take(']')) return wrong("expected `,` or `]`");
    return Json(std::move(items));
  }

  Result<Json> object(int depth) {
    if (depth > kDeepest) return wrong("too many levels");
    ++at_;
    Json::Object members;
    std::unordered_set<std::string> names;
    if (take('}')) return Json(std::move(members));
    do {
      skip_blanks();
      if (at_ >= text_.size() || text_[at_] != '"') return wrong("expected a key");
      std::string name = TRY(string());
      if (!names.insert(name).second) return wrong(fmt::format("duplicate field `{}`", name));
      if (!take(':')) return wrong("expected `:`");
      Json member = TRY(value(depth));
      members.push_back({std::move(name), std::move(member)});
    } while (take(','));
    if (!take('}')) return wrong("expected `,` or `}`");
    return Json(std::move(members));
  }

  // Expects the cursor on the opening quote. Copies runs without escapes in one piece and leaves
  // the rest to escape().
  Result<std::string> string() {
    const std::size_t start = ++at_;
    std::string result;
    for (;;) {
      const std::size_t run = at_;
      while (at_ < text_.size() && text_[at_] != '"' && text_[at_] != '\\') {
        // Without the cast, bytes from 0x80 on would be negative where char is signed, and be
        // refused as control characters.
        if (static_cast<unsigned char>(text_[at_]) < 0x20) return wrong("control character in a text");
        ++at_;
      }
      result += text_.substr(run, at_ - run);
      if (at_ >= text_.size()) return wrong("unexpected end in a text");
      if (text_[at_++] == '"') break;
      TRY(escape(result));
    }
    // Checks the raw text once, at the end. What escape() adds needs no check, since lone
    // surrogates are refused there.
    if (!text::is_valid_utf8(text_.substr(start, at_ - start))) return wrong("invalid UTF-8 in a text");
    return result;
  }

  Result<> escape(std::string& result) {
    // The two texts belong together by position: `n` has index 5, where kValues has the line feed.
    static constexpr std::string_view kNames = "\"\\/bfnrt";
    static constexpr std::string_view kValues = "\"\\/\b\f\n\r\t";
    if (at_ >= text_.size()) return wrong("unexpected end in a text");
    const char name = text_[at_++];
    if (const std::size_t known = kNames.find(name); known != std::string_view::npos) {
      result += kValues[known];
      return {};
    }
    if (name != 'u') return wrong("invalid escape");
    char32_t character = TRY(four_digits());
    if (character >= 0xD800 && character < 0xDC00) {
      if (text_.substr(at_, 2) != "\\u") return wrong("lone surrogate");
      at_ += 2;
      const char32_t low = TRY(four_digits());
      if (low < 0xDC00 || low > 0xDFFF) return wrong("lone surrogate");
      character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
    } else if (character >= 0xDC00 && character <= 0xDFFF) {
      return wrong("lone surrogate");
    }
    append_utf8(result, character);
    return {};
  }

  Result<char32_t> four_digits() {
    uint32_t value = 0;
    const std::string_view digits = text_.substr(std::min(at_, text_.size()), 4);
    const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    // from_chars stops at the first character that is no hex digit, so "12G4" is caught by where
    // it ended.
    if (digits.size() < 4 || failure != std::errc() || end != digits.data() + 4)
      return wrong("invalid escape");
    at_ += 4;
    return static_cast<char32_t>(value);
  }

  // Puts six bits into each byte after the first: U+00E9 becomes 0xC3 0xA9.
  static void append_utf8(std::string& result, char32_t c) {
    const auto part = [&](int shift, int lead) { result += static_cast<char>(lead | ((c >> shift) & 0x3F)); };
    if (c < 0x80) {
      result += static_cast<char>(c);
    } else if (c < 0x800) {
      part(6, 0xC0);
      part(0, 0x80);
    } else if (c < 0x10000) {
      result += static_cast<char>(0xE0 | (c >> 12));
      part(6, 0x80);
      part(0, 0x80);
    } else {
      result += static_cast<char>(0xF0 | (c >> 18));
      part(12, 0x80);
      part(6, 0x80);
      part(0, 0x80);
    }
  }

  std::size_t skip_digits() {
    const std::size_t start = at_;
    while (at_ < text_.size() && text::is_ascii_digit(text_[at_])) ++at_;
    return at_ - start;
  }

  // Checks the form itself before converting, because from_chars would also accept "01" and "1.".
  Result<Json> number() {
    const std::size_t start = at_;
    const bool negative = text_[at_] == '-';
    if (negative) ++at_;
    const bool leading_zero = at_ < text_.size() && text_[at_] == '0';
    const std::size_t digits = skip_digits();
    if (digits == 0) return wrong("expected value");
    if (leading_zero && digits > 1) return wrong("invalid number");
    bool whole = true;
    if (at_ < text_.size() && text_[at_] == '.') {
      whole = false;
      ++at_;
      if (skip_digits() == 0) return wrong("invalid number");
    }
    if (at_ < text_.size() && (text_[at_] == 'e' || text_[at_] == 'E')) {
      whole = false;
      ++at_;
      if (at_ < text_.size() && (text_[at_] == '+' || text_[at_] == '-')) ++at_;
      if (skip_digits() == 0) return wrong("invalid number");
    }
    const std::string_view written = text_.substr(start, at_ - start);
    const char* end = written.data() + written.size();
    // Whole numbers that do not fit 64 bits fall through to double, such as 18446744073709551616.
    // So does "-0", whose sign an integer would lose.
    if (whole && !negative) {
      uint64_t value = 0;
      if (std::from_chars(written.data(), end, value).ec == std::errc()) return Json(value);
    } else if (whole && written != "-0") {
      int64_t value = 0;
      if (std::from_chars(written.data(), end, value).ec == std::errc()) return Json(value);
    }
    double value = 0;
    if (std::from_chars(written.data(), end, value).ec != std::errc()) return wrong("number out of range");
    return Json(value);
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

}  // namespace

Result<Json> json::parse(std::string_view text) { return Parser(text).document(); }

std::string json::place_of_entry(std::string_view list, std::size_t index) {
  return Parser(list).place_of_entry(index);
}
