#include "engine/entropy.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string_view>

namespace engine {

namespace {

/// How often each byte value stands in some part of the source.
using Counts = std::array<uint64_t, 256>;

void count(std::string_view bytes, Counts& counts) {
  // Four tables: in a run of equal bytes, each addition to one counter would wait for the last.
  std::array<std::array<uint32_t, 256>, 4> parts{};
  std::size_t i = 0;
  for (; i + 4 <= bytes.size(); i += 4)
    for (std::size_t part = 0; part < 4; ++part) ++parts[part][static_cast<unsigned char>(bytes[i + part])];
  for (; i < bytes.size(); ++i) ++parts[0][static_cast<unsigned char>(bytes[i])];
  for (std::size_t value = 0; value < counts.size(); ++value)
    for (const auto& part : parts) counts[value] += part[value];
}

/// The counts from the source's beginning to each of these offsets. Any part's own counts are the difference
/// of two, so one reading serves all ranges.
using CountsUpTo = std::map<uint64_t, Counts>;

/// False when the source can't be read up to the last offset.
bool fill(CountsUpTo& wanted, ByteSource& source) {
  std::array<char, 64 * 1024> piece;
  Counts counts{};
  uint64_t at = 0;
  for (auto& [end, counts_there] : wanted) {
    while (at < end) {
      const std::size_t size = source.read(at, std::span(piece).first(std::min(end - at, piece.size())));
      if (size == 0) return false;
      count({piece.data(), size}, counts);
      at += size;
    }
    counts_there = counts;
  }
  return true;
}

float entropy(const Counts& up_to_start, const Counts& up_to_end, uint64_t size) {
  float sum = 0;
  for (std::size_t value = 0; value < up_to_end.size(); ++value) {
    const uint64_t count = up_to_end[value] - up_to_start[value];
    if (count == 0) continue;
    const float share = static_cast<float>(count) / static_cast<float>(size);
    sum -= share * std::log2(share);
  }
  return sum * 0.125F;
}

}  // namespace

std::optional<std::vector<float>> entropies(ByteSource& source, std::span<const ByteRange> ranges) {
  CountsUpTo counts;
  for (const ByteRange& range : ranges) {
    counts[range.start];
    counts[range.end];
  }
  if (!fill(counts, source)) return std::nullopt;
  std::vector<float> found;
  for (const ByteRange& range : ranges)
    found.push_back(entropy(counts[range.start], counts[range.end], range.end - range.start));
  return found;
}

}  // namespace engine
