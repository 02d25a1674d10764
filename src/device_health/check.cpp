/*
 * Reads the parts of the computer side by side, each on its own thread, and gathers what they
 * answer before a common deadline. A part that is late gets a record that says so, and the others
 * keep their answers. The network can also be read alone, for a caller that already holds the
 * rest.
 */
#include "device_health/check.h"

#include "base/times.h"
#include "device_health/reading.h"

namespace device_health {

namespace {

using std::chrono::steady_clock;

constexpr const char* kNetworkThread = "health-network";

}  // namespace

DeviceHealth check(const Readers& readers, std::chrono::seconds limit, const std::stop_token& stop) {
  const auto start = steady_clock::now();
  auto battery = on_thread("health-battery", readers.battery);
  auto disks = on_thread("health-disks", readers.disks);
  auto memory = on_thread("health-memory", readers.memory);
  auto network = on_thread(kNetworkThread, readers.network);
  auto camera = on_thread("health-camera", readers.camera);

  // Each wait ends at `start + limit`, not `limit` after the wait before it: with 20 seconds, five
  // silent parts take about 20 together, not 100.
  const auto take = [&]<class Reading>(Awaited<Reading>& awaited, std::string_view name) {
    return wait_until(awaited, name, start + limit, stop).value_or(not_read<Reading>(late_answer(limit)));
  };
  DeviceHealth health{.battery = take(battery, "battery"),
                      .disks = take(disks, "disks"),
                      .memory = take(memory, "memory"),
                      .network = take(network, "network"),
                      .camera = take(camera, "camera")};
  health.checked_at = times::rfc3339(times::now());
  const std::chrono::duration<double> took = steady_clock::now() - start;
  if (took >= std::chrono::seconds(5)) logging::warn("Device health check took {:.1f} s", took.count());
  return health;
}

std::optional<Network> network_within(const Readers& readers, std::chrono::seconds limit,
                                      const std::stop_token& stop) {
  const auto deadline = steady_clock::now() + limit;
  auto network = on_thread(kNetworkThread, readers.network);
  return wait_until(network, "network", deadline, stop);
}

}  // namespace device_health
