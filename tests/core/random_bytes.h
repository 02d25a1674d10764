#pragma once

#include <string>

#include "base/random.h"

/// What encrypted content looks like.
inline std::string random_bytes(std::size_t size) {
  std::string bytes(size, '\0');
  fill_random(std::as_writable_bytes(std::span(bytes)));
  return bytes;
}
