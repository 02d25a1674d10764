#include "base/random.h"

#include <openssl/rand.h>

#include "base/panic.h"

void fill_random(std::span<std::byte> bytes) {
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(bytes.size())) != 1) {
    panic("the system's random source gave nothing");
  }
}
