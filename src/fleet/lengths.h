#pragma once

#include <cstddef>

namespace fleet {

/// What the company's console names or explains is cut when it is read: to so many characters.
inline constexpr std::size_t kLongestName = 120;
inline constexpr std::size_t kLongestExplanation = 300;

}  // namespace fleet
