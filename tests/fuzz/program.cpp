#include "engine/pe_features.h"
#include "input_file.h"

/// Every feature of every program that is read is a number from 0 to 1.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto features = engine::extract_pe_features(input_file(data, size));
  if (!features) return 0;
  for (const float value : features->values) {
    if (!(value >= 0 && value <= 1.0001F)) __builtin_trap();
  }
  return 0;
}
