#pragma once

#include <algorithm>
#include <concepts>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "base/json.h"

/// Records are plain structs that list their fields once; reading and writing follow from the list:
///
///   struct ModuleStatus {
///     std::string id;
///     std::optional<std::string> note;
///     static constexpr auto fields = record::fields(record::field("id", &ModuleStatus::id),
///                                                   record::left_out("note", &ModuleStatus::note));
///   };
///
/// Keys are written in the list's order. On reading, unknown keys are ignored, and whole numbers must fit
/// their type. A record may also come as a JSON list of its values in this order, null for one that it
/// doesn't have; at the end, those may be missing that an object may leave out. A struct with `only_objects`
/// refuses lists, and says by this name what it expected.
namespace record {

enum class Rule {
  Field,      ///< required; an std::optional one may be missing or null, and is written as null
  LeftOut,    ///< not written while it is empty or false; may be missing
  OrDefault,  ///< always written; may be missing, and then keeps the struct's own default
  Flattened,  ///< a record whose own fields stand directly in this one
};

template <class Owner, class Value>
struct Field {
  const char* name;
  Value Owner::*member;
  Rule rule;
};

template <class Owner, class Value>
constexpr Field<Owner, Value> field(const char* name, Value Owner::*member) {
  return {name, member, Rule::Field};
}
template <class Owner, class Value>
constexpr Field<Owner, Value> left_out(const char* name, Value Owner::*member) {
  return {name, member, Rule::LeftOut};
}
template <class Owner, class Value>
constexpr Field<Owner, Value> or_default(const char* name, Value Owner::*member) {
  return {name, member, Rule::OrDefault};
}
template <class Owner, class Value>
constexpr Field<Owner, Value> flattened(Value Owner::*member) {
  return {"", member, Rule::Flattened};
}
template <class... Fields>
constexpr std::tuple<Fields...> fields(Fields... list) {
  return {list...};
}

template <class T>
concept Record = requires {
  T::fields;
};

/// Where a value is one of several records, it is a std::variant, and each record has a tag that tells it
/// from the others: `static constexpr record::Tag tag = {"kind", "failed"};`. It is written first and read
/// anywhere in an object; of a list of values it is the first.
struct Tag {
  std::string_view key;
  std::string_view value;
};

/// An enumeration with a constexpr function `names(T)` beside it, giving an array of pairs of value and text.
/// It is written as its text, and {text: null} reads the same. Where `has_numbers(T)` stands beside it, too,
/// so does its place among the names.
template <class T>
concept NamedEnum = std::is_enum_v<T> && requires(T value) {
  names(value);
};

template <class T>
Json to_json(const T& value);
template <class T>
Result<T> from_json(const Json& json);

namespace detail {

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};
template <class T>
struct IsVector : std::false_type {};
template <class T>
struct IsVector<std::vector<T>> : std::true_type {};
template <class T>
struct IsMap : std::false_type {};
template <class T>
struct IsMap<std::map<std::string, T>> : std::true_type {};
template <class T>
struct IsPair : std::false_type {};
template <class A, class B>
struct IsPair<std::pair<A, B>> : std::true_type {};
template <class T>
struct IsVariant : std::false_type {};
template <class... T>
struct IsVariant<std::variant<T...>> : std::true_type {};

inline constexpr std::string_view kFound = ", found ";

inline AppError unexpected(const std::string& expected, const Json& found) {
  return error::serialization("expected " + expected + std::string(kFound) + found.describe());
}

template <std::integral T>
Result<T> whole_number(const Json& json) {
  using Limits = std::numeric_limits<T>;
  if (const auto* value = json.as<uint64_t>(); value != nullptr && std::in_range<T>(*value))
    return static_cast<T>(*value);
  if (const auto* value = json.as<int64_t>(); value != nullptr && std::in_range<T>(*value))
    return static_cast<T>(*value);
  return unexpected(
      "a whole number from " + std::to_string(Limits::min()) + " to " + std::to_string(Limits::max()), json);
}

template <class T>
bool is_empty(const T& value) {
  if constexpr (IsOptional<T>::value) return !value.has_value();
  else if constexpr (std::same_as<T, bool>) return !value;
  else if constexpr (requires { value.empty(); }) return value.empty();
  else return false;
}

inline AppError missing(std::string_view field) {
  return error::serialization("missing field `" + std::string(field) + "`");
}

template <class Owner, class Value>
Result<> read_value(Owner& owner, const Field<Owner, Value>& field, const Json& found) {
  Result<Value> value = from_json<Value>(found);
  if (!value.ok() && field.rule == Rule::Flattened) return value.error();
  if (!value.ok()) return error::serialization(std::string("`") + field.name + "`: " + value.error().message);
  owner.*(field.member) = std::move(value).value();
  return {};
}

template <class Owner, class Value>
Result<> read_field(Owner& owner, const Field<Owner, Value>& field, const Json& json) {
  const Json* found = field.rule == Rule::Flattened ? &json : json.find(field.name);
  if (found != nullptr) return read_value(owner, field, *found);
  if (field.rule != Rule::Field || IsOptional<Value>::value) return {};
  return missing(field.name);
}

/// Takes a record's values from the front of a list.
template <class T>
Result<T> take_listed(std::span<const Json>& values) {
  T record{};
  Result<> read;
  const auto take = [&]<class Value>(const Field<T, Value>& field) {
    if (!read.ok()) return;
    if constexpr (Record<Value>) {
      if (field.rule == Rule::Flattened) {
        Result<Value> taken = take_listed<Value>(values);
        if (taken.ok()) record.*(field.member) = *std::move(taken);
        else read = taken.error();
        return;
      }
    }
    if (!values.empty()) {
      read = read_value(record, field, values.front());
      values = values.subspan(1);
    } else if (field.rule == Rule::Field) {
      read = missing(field.name);
    }
  };
  std::apply([&](const auto&... field) { (take(field), ...); }, T::fields);
  if (!read.ok()) return read.error();
  return record;
}

template <class T>
Result<T> read_listed(std::span<const Json> values) {
  T record = TRY(take_listed<T>(values));
  if (!values.empty()) return error::serialization("a list has more values than its record");
  return record;
}

/// Looks for the record whose tag the object or list has, from the variant's `At`th on.
template <class T, std::size_t At = 0>
Result<T> read_tagged(const Json& json) {
  if constexpr (At == std::variant_size_v<T>) {
    return unexpected("an object of a known kind", json);
  } else {
    using Kind = std::variant_alternative_t<At, T>;
    const auto* list = json.as<Json::Array>();
    const bool is_listed = list != nullptr && !list->empty();
    const Json* tag = is_listed ? &list->front() : json.find(Kind::tag.key);
    if (tag == nullptr || *tag != Json(Kind::tag.value)) return read_tagged<T, At + 1>(json);
    if (is_listed) return T(TRY(read_listed<Kind>(std::span(*list).subspan(1))));
    return T(TRY(from_json<Kind>(json)));
  }
}

}  // namespace detail

template <class T>
Json to_json(const T& value) {
  if constexpr (std::same_as<T, Json>) {
    return value;
  } else if constexpr (Record<T>) {
    Json::Object members;
    const auto add = [&](const auto& field) {
      const auto& member = value.*(field.member);
      if (field.rule == Rule::LeftOut && detail::is_empty(member)) return;
      Json written = to_json(member);
      if (field.rule != Rule::Flattened) members.push_back({field.name, std::move(written)});
      else std::ranges::move(*written.as<Json::Object>(), std::back_inserter(members));
    };
    std::apply([&](const auto&... field) { (add(field), ...); }, T::fields);
    return Json(std::move(members));
  } else if constexpr (NamedEnum<T>) {
    for (const auto& [known, text] : names(value)) {
      if (known == value) return Json(text);
    }
    return nullptr;
  } else if constexpr (detail::IsOptional<T>::value) {
    return value ? to_json(*value) : Json();
  } else if constexpr (detail::IsVector<T>::value) {
    Json::Array items;
    items.reserve(value.size());
    for (const auto& item : value) items.push_back(to_json(item));
    return Json(std::move(items));
  } else if constexpr (detail::IsMap<T>::value) {
    Json::Object members;
    for (const auto& [name, item] : value) members.push_back({name, to_json(item)});
    return Json(std::move(members));
  } else if constexpr (detail::IsPair<T>::value) {
    return Json(Json::Array{to_json(value.first), to_json(value.second)});
  } else if constexpr (detail::IsVariant<T>::value) {
    return std::visit(
        [](const auto& kind) {
          Json::Object members = {{std::string(kind.tag.key), kind.tag.value}};
          Json written = to_json(kind);
          std::ranges::move(*written.template as<Json::Object>(), std::back_inserter(members));
          return Json(std::move(members));
        },
        value);
  } else {
    return Json(value);
  }
}

/// A failure is a Serialization error that names the field and what was found there.
template <class T>
Result<T> from_json(const Json& json) {
  if constexpr (std::same_as<T, Json>) {
    return json;
  } else if constexpr (Record<T>) {
    const char* expected = "an object";
    if constexpr (requires { T::only_objects; }) expected = T::only_objects;
    else if (const auto* values = json.as<Json::Array>()) return detail::read_listed<T>(*values);
    if (json.as<Json::Object>() == nullptr) return detail::unexpected(expected, json);
    T value{};
    Result<> read;
    const auto take = [&](const auto& field) {
      if (read.ok()) read = detail::read_field(value, field, json);
    };
    std::apply([&](const auto&... field) { (take(field), ...); }, T::fields);
    if (!read.ok()) return read.error();
    return value;
  } else if constexpr (NamedEnum<T>) {
    const auto* text = json.as<std::string>();
    const auto* object = json.as<Json::Object>();
    if (object != nullptr && object->size() == 1 && object->front().value.is_null())
      text = &object->front().name;
    for (const auto& [known, name] : names(T{})) {
      if (text != nullptr && *text == name) return known;
    }
    if constexpr (requires { has_numbers(T{}); }) {
      const auto* number = json.as<uint64_t>();
      if (number != nullptr && *number < names(T{}).size()) return names(T{})[*number].first;
    }
    return detail::unexpected("a known word", json);
  } else if constexpr (detail::IsOptional<T>::value) {
    if (json.is_null()) return T();
    return T(TRY(from_json<typename T::value_type>(json)));
  } else if constexpr (detail::IsVector<T>::value) {
    const auto* items = json.as<Json::Array>();
    if (items == nullptr) return detail::unexpected("a list", json);
    T list;
    list.reserve(items->size());
    for (const Json& item : *items) list.push_back(TRY(from_json<typename T::value_type>(item)));
    return list;
  } else if constexpr (detail::IsMap<T>::value) {
    const auto* members = json.as<Json::Object>();
    if (members == nullptr) return detail::unexpected("an object", json);
    T map;
    for (const JsonMember& member : *members)
      map[member.name] = TRY(from_json<typename T::mapped_type>(member.value));
    return map;
  } else if constexpr (detail::IsPair<T>::value) {
    const auto* items = json.as<Json::Array>();
    if (items == nullptr || items->size() != 2) return detail::unexpected("a list of two", json);
    return T(TRY(from_json<typename T::first_type>((*items)[0])),
             TRY(from_json<typename T::second_type>((*items)[1])));
  } else if constexpr (detail::IsVariant<T>::value) {
    return detail::read_tagged<T>(json);
  } else if constexpr (std::same_as<T, bool>) {
    const bool* value = json.as<bool>();
    return value != nullptr ? Result<T>(*value) : detail::unexpected("true or false", json);
  } else if constexpr (std::integral<T>) {
    return detail::whole_number<T>(json);
  } else if constexpr (std::same_as<T, double>) {
    if (const auto* value = json.as<double>()) return *value;
    if (const auto* value = json.as<uint64_t>()) return static_cast<double>(*value);
    if (const auto* value = json.as<int64_t>()) return static_cast<double>(*value);
    return detail::unexpected("a number", json);
  } else {
    static_assert(std::same_as<T, std::string>, "this type has no JSON form");
    const auto* text = json.as<std::string>();
    return text != nullptr ? Result<T>(*text) : detail::unexpected("a text", json);
  }
}

/// A record as compact JSON text, and back.
template <class T>
std::string write(const T& value) {
  return json::write(to_json(value));
}
template <class T>
Result<T> read(std::string_view text) {
  return from_json<T>(TRY(json::parse(text)));
}
/// Where reading failed, without what was found there: for what must not reach a log.
inline std::string place_of(const AppError& failure) {
  return failure.message.substr(0, failure.message.find(detail::kFound));
}
/// The entries of a list that can be read; none when the text is no list.
template <class T>
std::vector<T> read_entries(std::string_view text) {
  const Json list = json::parse(text).value_or({});
  std::vector<T> entries;
  if (const auto* array = list.as<Json::Array>()) {
    for (const Json& json : *array) {
      if (auto entry = from_json<T>(json); entry.ok()) entries.push_back(std::move(*entry));
    }
  }
  return entries;
}

}  // namespace record
