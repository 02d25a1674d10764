#include "base/random.h"

#include <cstdint>
#include <openssl/rand.h>

#include "base/panic.h"

void fill_random(std::span<std::byte> bytes) {
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(bytes.size())) != 1) {
    panic("the system's random source gave nothing");
  }
}

std::chrono::seconds random_wait(std::chrono::seconds shortest, std::chrono::seconds longest) {
  uint64_t drawn = 0;
  fill_random(std::as_writable_bytes(std::span(&drawn, 1)));
  const auto choices = static_cast<uint64_t>((longest - shortest).count()) + 1;
  return shortest + std::chrono::seconds(drawn % choices);
}
