#pragma once

#include <string_view>

namespace updates {

/// Whether version `a` is newer than `b`, by their first three numbers. False when one of them has none; what
/// stands behind a "-" or "+" plays no part.
bool is_newer(std::string_view a, std::string_view b);

}  // namespace updates
