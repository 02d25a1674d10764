#include <cstdio>
#include <filesystem>

#include "base/files.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

/// Stands in for the fuzzer where it isn't linked: gives the target every file of its corpus.
int main(int, char** arguments) {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator(arguments[1])) {
    const auto content = files::read(entry.path(), 1 << 26);
    if (!content.ok()) return 1;
    LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(content->data()), content->size());
    ++count;
  }
  std::printf("%d inputs\n", count);
  return count == 0 ? 1 : 0;
}
