#include "platform/memory.h"

#include <malloc.h>

namespace platform {

void give_back_large_blocks() {
  constexpr int kLarge = 256 * 1024;
  ::mallopt(M_MMAP_THRESHOLD, kLarge);  // set by hand, it no longer grows with what is freed
}

}  // namespace platform
