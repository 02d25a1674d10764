/*
 * Writes 16 random bytes as the text of a UUID.
 */
#include "base/ids.h"

#include <array>
#include <fmt/format.h>

#include "base/random.h"

namespace ids {

std::string uuid() {
  std::array<std::byte, 16> bytes{};
  fill_random(bytes);
  // The digit 4 marks the version; byte 8 begins with the bits 10, so its first digit is 8, 9, a
  // or b.
  bytes[6] = (bytes[6] & std::byte{0x0F}) | std::byte{0x40};
  bytes[8] = (bytes[8] & std::byte{0x3F}) | std::byte{0x80};
  std::string text;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    fmt::format_to(std::back_inserter(text), "{:02x}", std::to_integer<int>(bytes[i]));
  }
  return text;
}

}  // namespace ids
