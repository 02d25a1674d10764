#pragma once

#include "base/locked.h"
#include "base/turns.h"
#include "device_health/check.h"

namespace device_health {

/// The last check of the computer's parts, given again while it is recent. One check runs at a time.
class HeldCheck {
 public:
  using Now = std::function<std::chrono::steady_clock::time_point()>;

  explicit HeldCheck(Readers readers = {}, Now now = std::chrono::steady_clock::now)
      : readers_(std::move(readers)), now_(std::move(now)) {}

  /// A check that is at most six hours old, or five seconds for a `fresh` one; its network part is at most a
  /// minute old as far as the network can be read. May wait for 20 seconds, and ends at once when `stop` is
  /// requested, with a record that means nothing.
  DeviceHealth health_now(bool fresh, const std::stop_token& stop);

  /// Has whoever asks next wait for a new check.
  void forget() { held_.lock_anyway()->reset(); }

 private:
  struct Held {
    DeviceHealth health;
    std::chrono::steady_clock::time_point checked_at;
    std::chrono::steady_clock::time_point network_read_at;
  };

  std::optional<Held> find_younger_than(std::chrono::seconds age);
  DeviceHealth with_network_read_again(Held held, const std::stop_token& stop);

  Readers readers_;
  Now now_;
  Turns turns_;
  Locked<std::optional<Held>> held_;
};

}  // namespace device_health
