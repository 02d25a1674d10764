#pragma once

#include <cstddef>
#include <functional>
#include <string_view>
#include <vector>

namespace platform {

/// Which names the files of watched folders have, or had. It takes the same little room for any number of
/// them, so the more there are, the more often a new name seems known; a known one never seems new. A folder
/// goes by its watch, which it keeps under another name.
class KnownNames {
 public:
  /// Whether it was known before.
  bool add(int watch, std::string_view name) {
    const std::size_t place = place_of(watch, name);
    const bool was_known = known_[place];
    known_[place] = true;
    return was_known;
  }
  /// For a file that was found in its folder: the event that tells of it may wait to be read.
  void add_found(int watch, std::string_view name) {
    constexpr std::size_t kMostWaiting = 100'000;
    if (found_.size() == kMostWaiting) all_events_read();
    found_.push_back(place_of(watch, name));
  }
  void all_events_read() {
    for (const std::size_t place : found_) known_[place] = true;
    found_.clear();
  }

 private:
  static constexpr std::size_t kPlaces = 1 << 24;

  static std::size_t place_of(int watch, std::string_view name) {
    constexpr std::size_t kSpread = 0x9E3779B97F4A7C15;
    return (std::hash<std::string_view>()(name) ^ static_cast<std::size_t>(watch) * kSpread) % kPlaces;
  }

  std::vector<bool> known_ = std::vector<bool>(kPlaces);
  std::vector<std::size_t> found_;
};

}  // namespace platform
