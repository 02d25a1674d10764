#pragma once

#include <cstdint>
#include <string>

/// The number's lowest `bytes` bytes, the lowest first: for files that a test puts together.
inline std::string little_endian(uint64_t number, int bytes) {
  std::string text;
  for (int i = 0; i < bytes; ++i) text += i < 8 ? static_cast<char>(number >> (8 * i)) : '\0';
  return text;
}
