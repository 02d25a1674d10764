#include "base/json.h"

/// What was read is written and reads back the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto value = json::parse({reinterpret_cast<const char*>(data), size});
  if (!value.ok()) return 0;
  const auto again = json::parse(json::write(*value));
  if (!again.ok() || !(*again == *value)) __builtin_trap();
  return 0;
}
