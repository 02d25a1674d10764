#pragma once

#include <chrono>
#include <functional>
#include <thread>

/// Waits until it is true; false when it isn't within a minute. A slow computer gets its time.
inline bool soon(const std::function<bool()>& is_true) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  while (!is_true()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}
