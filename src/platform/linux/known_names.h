#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

namespace platform {

/// Which names the files of watched folders have, or had. All together take the same little room for any
/// number of them, so the more there are, the more often a new name seems known; a known one never seems new.
/// A folder goes by its watch, which it keeps under another name. For one thread.
class KnownNames {
 public:
  /// Whether it was known before.
  bool add(int watch, std::string_view name) { return note(place_of(watch, name)); }
  /// For a file that was found in its folder: the event that tells of it may wait to be read.
  void add_found(int watch, std::string_view name) {
    constexpr std::size_t kMostWaiting = 100'000;
    if (found_.size() == kMostWaiting) all_events_read();
    found_.push_back(place_of(watch, name));
  }
  void all_events_read() {
    for (const std::size_t place : found_) note(place);
    found_.clear();
  }

 private:
  static constexpr std::size_t kPlaces = 1 << 24;

  std::size_t place_of(int watch, std::string_view name) const {
    constexpr std::size_t kSpread = 0x9E3779B97F4A7C15;
    const std::size_t folder = queue_ * kSpread + static_cast<std::size_t>(watch);
    return (std::hash<std::string_view>()(name) ^ folder * kSpread) % kPlaces;
  }
  static bool note(std::size_t place) {
    const uint64_t bit = uint64_t{1} << place % 64;
    return (known_[place / 64].fetch_or(bit, std::memory_order_relaxed) & bit) != 0;
  }

  static inline std::array<std::atomic<uint64_t>, kPlaces / 64> known_;
  static inline std::atomic<std::size_t> queues_ = 0;
  /// Each queue of the system numbers its watches anew.
  std::size_t queue_ = ++queues_;
  std::vector<std::size_t> found_;
};

}  // namespace platform
