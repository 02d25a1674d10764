#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.h"

class Json;

/// A template only so that it can hold the Json that is built of it.
template <class Value>
struct NamedValue {
  std::string name;
  Value value;
  friend bool operator==(const NamedValue&, const NamedValue&) = default;
};
using JsonMember = NamedValue<Json>;

/// One JSON value. Objects keep the order of their members. Whole numbers and floating-point numbers stay
/// apart: 5 is not 5.0. Records are read and written through base/record.h; this is for what has no fixed
/// form.
class Json {
 public:
  using Array = std::vector<Json>;
  using Object = std::vector<JsonMember>;

  Json() = default;
  Json(std::nullptr_t) {}
  Json(std::same_as<bool> auto value) : content_(value) {}  // and no pointer by mistake
  Json(double value) : content_(value) {}
  Json(std::string value) : content_(std::move(value)) {}
  Json(std::string_view value) : content_(std::string(value)) {}
  Json(const char* value) : content_(std::string(value)) {}
  Json(Array value) : content_(std::move(value)) {}
  Json(Object value) : content_(std::move(value)) {}
  template <std::integral Number>
  requires(!std::same_as<Number, bool> && !std::same_as<Number, char>) Json(Number value) {
    if (value < 0) content_ = static_cast<int64_t>(value);
    else content_ = static_cast<uint64_t>(value);
  }

  bool is_null() const { return std::holds_alternative<std::monostate>(content_); }

  /// The content when it has this type, otherwise nullptr. Whole numbers are uint64_t, negative ones int64_t.
  template <class T>
  const T* as() const {
    return std::get_if<T>(&content_);
  }
  template <class T>
  T* as() {
    return std::get_if<T>(&content_);
  }

  /// The member of an object; nullptr when there is none, or when this is no object.
  const Json* find(std::string_view name) const;

  /// "text \"abc\"", "number -1", "null", "a list": for messages about a value that was not expected. Cut
  /// short.
  std::string describe() const;

  friend bool operator==(const Json&, const Json&) = default;

 private:
  std::variant<std::monostate, bool, uint64_t, int64_t, double, std::string, Array, Object> content_;
};

namespace json {

/// Reads one value and nothing behind it. A Serialization error tells what is wrong and where. Refuses
/// repeated keys, text that is not UTF-8 and more than 128 levels.
Result<Json> parse(std::string_view text);
/// "line 3 column 5": where an entry begins in the text of a list that parse() could read.
std::string place_of_entry(std::string_view list, std::size_t index);

/// Compact: no blanks, no line breaks. 50.0 stays "50.0"; text that is not UTF-8 is made valid.
std::string write(const Json& value);
/// Two blanks a level.
std::string write_indented(const Json& value);

}  // namespace json
