/*
 * Finds members of Json values, describes values briefly and writes them as text. Writer goes
 * through a value recursively: write() chooses by the type held, list() sets brackets, commas and
 * line breaks for arrays and objects alike, and all of it gathers in one string that take() moves
 * out. The compact and the indented form take the same path and differ in white space alone.
 */
#include "base/json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <fmt/format.h>

#include "base/text.h"

const Json* Json::find(std::string_view name) const {
  const Object* object = as<Object>();
  if (object == nullptr) return nullptr;
  // Searches from the front, so the first of two members with the same name wins. The pointer
  // given back leads into this value and lasts no longer than it.
  const auto member =
      std::find_if(object->begin(), object->end(), [&](const auto& m) { return m.name == name; });
  return member == object->end() ? nullptr : &member->value;
}

std::string Json::describe() const {
  constexpr std::size_t kShown = 40;
  if (is_null()) return "null";
  if (const auto* text = as<std::string>()) {
    // Cut before it is written, so quotation marks and escapes come on top of the 40.
    return fmt::format("text {}", json::write(std::string(text::first_characters(*text, kShown))));
  }
  if (as<bool>() != nullptr) return json::write(*this);
  if (as<Array>() != nullptr) return "a list";
  if (as<Object>() != nullptr) return "an object";
  return "number " + json::write(*this);
}

namespace {

class Writer {
 public:
  explicit Writer(bool indented) : indented_(indented) {}

  void write(const Json& value, int level) {
    if (const auto* array = value.as<Json::Array>()) {
      list('[', ']', *array, level, [&](const Json& item) { write(item, level + 1); });
    } else if (const auto* object = value.as<Json::Object>()) {
      list('{', '}', *object, level, [&](const JsonMember& member) {
        write_text(member.name);
        out_ += indented_ ? ": " : ":";
        write(member.value, level + 1);
      });
    } else if (const auto* text = value.as<std::string>()) {
      write_text(*text);
    } else if (const auto* flag = value.as<bool>()) {
      out_ += *flag ? "true" : "false";
    } else if (const auto* whole = value.as<uint64_t>()) {
      fmt::format_to(std::back_inserter(out_), "{}", *whole);
    } else if (const auto* negative = value.as<int64_t>()) {
      fmt::format_to(std::back_inserter(out_), "{}", *negative);
    } else if (const auto* number = value.as<double>()) {
      write_number(*number);
    } else {
      out_ += "null";
    }
  }

  std::string take() { return std::move(out_); }

 private:
  template <class Items, class Write>
  void list(char open, char close, const Items& items, int level, Write write_item) {
    out_ += open;
    bool first = true;
    for (const auto& item : items) {
      if (!first) out_ += ',';
      first = false;
      break_line(level + 1);
      write_item(item);
    }
    // Items stand one level deeper than the closing bracket. An empty list gets no break and stays
    // [] or {}.
    if (!items.empty()) break_line(level);
    out_ += close;
  }

  void break_line(int level) {
    if (indented_) out_.append("\n").append(static_cast<std::size_t>(level) * 2, ' ');
  }

  void write_number(double number) {
    // JSON has no way to write infinity or NaN.
    if (!std::isfinite(number)) {
      out_ += "null";
      return;
    }
    // The longest result has 24 characters, such as a negative number with 17 digits and an
    // exponent of three, so to_chars cannot run out of room.
    char digits[32];
    // Left alone, to_chars writes 100000 as 1e+05.
    const double size = std::abs(number);
    // 0.5 and 100000 are written out, while 1e16 gets an exponent; otherwise large and tiny
    // numbers would become long rows of zeros.
    const bool is_plain = size == 0 || (size >= 1e-5 && size < 1e16);
    const auto form = is_plain ? std::chars_format::fixed : std::chars_format::scientific;
    const auto end = std::to_chars(digits, digits + sizeof digits, number, form).ptr;
    const std::string_view written(digits, static_cast<std::size_t>(end - digits));
    out_ += written;
    // Keeps a fraction type recognisable: 100000 becomes 100000.0 and does not look like a whole
    // number. With an exponent, as in 1e+16, nothing is added.
    if (written.find_first_of(".e") == std::string_view::npos) out_ += ".0";
  }

  void write_text(std::string_view raw) {
    const std::string text = text::valid_utf8(raw);
    out_ += '"';
    for (const char c : text) {
      switch (c) {
        case '"': out_ += "\\\""; break;
        case '\\': out_ += "\\\\"; break;
        case '\n': out_ += "\\n"; break;
        case '\r': out_ += "\\r"; break;
        case '\t': out_ += "\\t"; break;
        default:
          if (static_cast<unsigned char>(c) < 0x20) fmt::format_to(std::back_inserter(out_), "\\u{:04x}", c);
          else out_ += c;
      }
    }
    out_ += '"';
  }

  bool indented_;
  std::string out_;
};

std::string written(const Json& value, bool indented) {
  Writer writer(indented);
  writer.write(value, 0);
  return writer.take();
}

}  // namespace

std::string json::write(const Json& value) { return written(value, false); }
std::string json::write_indented(const Json& value) { return written(value, true); }
