#pragma once

#include <chrono>
#include <cstdint>
#include <unistd.h>

namespace platform {

/// The unit in which the system counts the work of its processors.
inline std::chrono::nanoseconds ticks(int64_t count) {
  static const int64_t a_second = ::sysconf(_SC_CLK_TCK);
  return std::chrono::nanoseconds(std::chrono::seconds(1)) / a_second * count;
}

}  // namespace platform
