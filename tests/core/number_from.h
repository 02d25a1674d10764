#pragma once

#include <cstdlib>

/// What somebody set by hand, as in ROUNDS=3000, for a test that then runs longer or otherwise.
inline int number_from(const char* variable, int otherwise) {
  const char* set = std::getenv(variable);
  return set == nullptr ? otherwise : std::atoi(set);
}
