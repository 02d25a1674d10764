#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/byte_source.h"

namespace engine {

struct ByteRange {
  uint64_t start = 0;
  uint64_t end = 0;
};

/// How mixed the bytes of each range are: from 0 for equal ones, or none, to 1 for random ones, as compressed
/// and encrypted content looks. The source is read once, in small pieces, however the ranges overlap. Nothing
/// when it can't be read up to the last range's end.
std::optional<std::vector<float>> entropies(ByteSource& source, std::span<const ByteRange> ranges);

}  // namespace engine
