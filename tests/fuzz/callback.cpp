#include <cstdint>

#include "base/text.h"
#include "sign_in/callback_query.h"

/// Whatever a program on this computer sends to the waiting sign-in, the values are text.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, std::size_t size) {
  const std::string_view address(reinterpret_cast<const char*>(data), size);
  for (const auto& [key, value] : sign_in::parse_query_params(address)) {
    if (!text::is_valid_utf8(key) || !text::is_valid_utf8(value)) __builtin_trap();
  }
  return 0;
}
