#pragma once

#include <optional>
#include <string>

#include "base/text.h"

namespace console {

/// Texts in a report have at most so many characters.
inline std::string cut(const std::string& text, std::size_t longest) {
  return std::string(text::first_characters(text, longest));
}
inline std::optional<std::string> cut(const std::optional<std::string>& text, std::size_t longest) {
  return text ? std::optional(cut(*text, longest)) : std::nullopt;
}

}  // namespace console
