#include "engine/archive.h"
#include "input_file.h"

/// Whatever the archive says, the look ends within its limits.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto inside = engine::archive::look_inside(input_file(data, size), {});
  if (inside.found || inside.hashes.size() > 5000) __builtin_trap();
  return 0;
}
