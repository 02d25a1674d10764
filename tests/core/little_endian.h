#pragma once

#include <cstdint>
#include <string>

/// The number's lowest `bytes` bytes, the lowest first: for files that a test puts together.
inline std::string little_endian(uint64_t number, int bytes) {
  std::string text;
  for (; bytes > 0; --bytes, number >>= 8) text += static_cast<char>(number);
  return text;
}
