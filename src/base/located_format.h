#pragma once

#include <fmt/core.h>
#include <source_location>

/// A format text that remembers where in the source it stands, for functions that are called like
/// fmt::format.
template <class... Args>
struct LocatedFormat {
  template <class Text>
  consteval LocatedFormat(const Text& text, std::source_location where = std::source_location::current())
      : text(text), where(where) {}
  fmt::format_string<Args...> text;
  std::source_location where;
};

/// The same as a parameter: the arguments' types come from the arguments alone.
template <class... Args>
using FormatOf = LocatedFormat<std::type_identity_t<Args>...>;
