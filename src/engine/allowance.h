#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>
#include <utility>

namespace engine {

/// An amount of memory that many threads share: who wants more than is free waits. Whoever holds a part of
/// one allowance may wait for a part of another only in one order everywhere; otherwise two would wait for
/// each other.
class Allowance {
 public:
  /// Taken bytes, given back with it.
  class Part {
   public:
    Part(Part&& other) noexcept : owner_(std::exchange(other.owner_, nullptr)), bytes_(other.bytes_) {}
    ~Part() {
      if (owner_ != nullptr) owner_->give_back(bytes_);
    }

   private:
    friend class Allowance;
    Part(Allowance& owner, uint64_t bytes) : owner_(&owner), bytes_(bytes) {}

    Allowance* owner_;
    uint64_t bytes_;
  };

  explicit Allowance(uint64_t bytes) : free_(bytes) {}

  /// Waits; nothing when `stop` was requested or `latest` came first.
  std::optional<Part> take(uint64_t bytes, std::stop_token stop,
                           std::chrono::steady_clock::time_point latest) {
    std::unique_lock lock(mutex_);
    if (!more_.wait_until(lock, stop, latest, [&] { return free_ >= bytes; })) return std::nullopt;
    free_ -= bytes;
    return Part(*this, bytes);
  }

 private:
  void give_back(uint64_t bytes) {
    {
      const std::lock_guard lock(mutex_);
      free_ += bytes;
    }
    more_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable_any more_;
  uint64_t free_;
};

}  // namespace engine
