/*
 * Orders versions by three numbers, of which the first that differs decides: 1.10.0 is newer than
 * 1.9.3, because 10 is more than 9, though as text it would come first.
 */
#include "updates/version_order.h"

#include <array>
#include <charconv>
#include <cstdint>
#include <optional>

namespace updates {

namespace {

using Numbers = std::array<uint64_t, 3>;

std::optional<Numbers> parse(std::string_view version) {
  version = version.substr(0, version.find_first_of("-+"));
  Numbers numbers;
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    const std::size_t end = version.find('.');
    const std::string_view piece = version.substr(0, end);
    const char* const last = piece.data() + piece.size();
    const auto [read_to, failure] = std::from_chars(piece.data(), last, numbers[i]);
    // The whole piece must be a number that fits, so "3x" or an empty piece fails.
    if (failure != std::errc() || read_to != last) return std::nullopt;
    if (end == std::string_view::npos && i + 1 < numbers.size()) return std::nullopt;
    version.remove_prefix(end == std::string_view::npos ? version.size() : end + 1);
  }
  return numbers;
}

}  // namespace

bool is_newer(std::string_view a, std::string_view b) {
  const auto first = parse(a), second = parse(b);
  return first && second && *first > *second;
}

}  // namespace updates
