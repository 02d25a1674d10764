#pragma once

#include <fmt/format.h>

#include "base/record.h"

/// Says in TypeScript what the core takes from pages and gives them. A test compares it with the pages' own
/// types; a release has none of these texts.
namespace shell::typescript {

enum class Side { Taken, Given };

template <Side side, class T>
std::string type();

/// "name: string; ", and "name?: string; " for what may be missing.
template <Side side, class T>
std::string member(std::string_view name, record::Rule rule = record::Rule::Field) {
  if constexpr (record::detail::IsOptional<T>::value) {
    // What is left out when it is empty is never null.
    if (side == Side::Given && rule == record::Rule::LeftOut)
      return member<side, typename T::value_type>(name, rule);
  }
  const bool may_be_missing = side == Side::Given
                                  ? rule == record::Rule::LeftOut
                                  : rule != record::Rule::Field || record::detail::IsOptional<T>::value;
  return fmt::format("{}{}: {}; ", name, may_be_missing ? "?" : "", type<side, T>());
}

template <Side side, record::Record T>
std::string members() {
  std::string text;
  const auto add = [&]<class Owner, class Value>(const record::Field<Owner, Value>& field) {
    if constexpr (record::Record<Value>) {
      if (field.rule == record::Rule::Flattened) {
        text += members<side, Value>();
        return;
      }
    }
    text += member<side, Value>(field.name, field.rule);
  };
  std::apply([&](const auto&... field) { (add(field), ...); }, T::fields);
  return text;
}

/// A type for each kind, with the tag that tells it from the others.
template <Side side, class... Kinds>
std::string kinds(std::type_identity<std::variant<Kinds...>>) {
  const auto kind = []<class Kind>(std::type_identity<Kind>) {
    return fmt::format("| {{ {}: \"{}\"; {}}} ", Kind::tag.key, Kind::tag.value, members<side, Kind>());
  };
  return (kind(std::type_identity<Kinds>()) + ...);
}

template <Side side, class T>
std::string type() {
  using namespace record::detail;
  if constexpr (std::is_void_v<T>) {
    return "void";
  } else if constexpr (std::same_as<T, Json>) {
    return "any";
  } else if constexpr (std::same_as<T, bool>) {
    return "boolean";
  } else if constexpr (std::is_arithmetic_v<T>) {
    return "number";
  } else if constexpr (record::Record<T>) {
    return "{ " + members<side, T>() + "}";
  } else if constexpr (record::NamedEnum<T>) {
    std::string words;
    for (const auto& [value, word] : names(T{})) words += fmt::format("| \"{}\" ", word);
    return words;
  } else if constexpr (IsOptional<T>::value) {
    return type<side, typename T::value_type>() + " | null";
  } else if constexpr (IsVector<T>::value) {
    return "(" + type<side, typename T::value_type>() + ")[]";
  } else if constexpr (IsMap<T>::value) {
    return "Record<string, " + type<side, typename T::mapped_type>() + ">";
  } else if constexpr (IsPair<T>::value) {
    return "[" + type<side, typename T::first_type>() + ", " + type<side, typename T::second_type>() + "]";
  } else if constexpr (IsVariant<T>::value) {
    return kinds<side>(std::type_identity<T>());
  } else {
    static_assert(std::is_convertible_v<T, std::string_view>, "this type has no JSON form");
    return "string";
  }
}

/// "(args: { limit: number; }): string", where the arguments are members.
template <class Answer>
std::string call(const std::string& arguments) {
  return (arguments.empty() ? "()" : "(args: { " + arguments + "})") + ": " + type<Side::Given, Answer>();
}

}  // namespace shell::typescript
