/*
 * Keeps the last whole check and gives it again while it is young enough, reading only the network
 * anew when that part is a minute old. Callers who need a new check take turns, and look again
 * once it is their turn.
 */
#include "device_health/held_check.h"

namespace device_health {

using namespace std::chrono_literals;

DeviceHealth HeldCheck::health_now(bool fresh, const std::stop_token& stop) {
  const std::chrono::seconds oldest = fresh ? 5s : std::chrono::seconds(6h);
  if (!fresh) {
    // Looked up before taking a turn, so a caller content with an older check needn't wait for one
    // that is running.
    if (auto held = find_younger_than(oldest)) return with_network_read_again(*std::move(held), stop);
  }
  const auto turn = turns_.take(stop);
  // Whoever was waited for has just checked.
  if (auto held = find_younger_than(oldest)) return with_network_read_again(*std::move(held), stop);
  const DeviceHealth health = check(readers_, 20s, stop);
  *held_.lock_anyway() = Held{health, now_(), now_()};
  return health;
}

std::optional<HeldCheck::Held> HeldCheck::find_younger_than(std::chrono::seconds age) {
  const auto held = held_.lock_anyway();
  return *held && now_() - (*held)->checked_at < age ? *held : std::nullopt;
}

DeviceHealth HeldCheck::with_network_read_again(Held held, const std::stop_token& stop) {
  if (now_() - held.network_read_at < 60s) return std::move(held.health);
  // Read without holding the lock, as it may take five seconds.
  const std::optional<Network> network = network_within(readers_, 5s, stop);
  if (!network) return std::move(held.health);
  held.health.network = *network;
  held.network_read_at = now_();
  // Unless a whole check was made meanwhile.
  const auto now_held = held_.lock_anyway();
  // `checked_at` serves as the check's identity: if it was replaced or forgotten meanwhile, this
  // older copy isn't written back.
  if (*now_held && (*now_held)->checked_at == held.checked_at) *now_held = held;
  return std::move(held.health);
}

}  // namespace device_health
