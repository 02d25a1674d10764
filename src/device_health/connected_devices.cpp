/*
 * Lists USB drives, sound devices and displays at the same time and has each list judged by its
 * own verdict function. All the readers are started before the first wait, and the waits share one
 * deadline, so a slow kind doesn't add its time to the others.
 */
#include "device_health/connected_devices.h"

#include "base/times.h"
#include "device_health/reading.h"

namespace device_health {

ConnectedDevices check_connected(const DeviceReaders& readers, std::chrono::seconds limit,
                                 const std::stop_token& stop) {
  const auto deadline = std::chrono::steady_clock::now() + limit;
  // A missing reader starts no thread, as calling an empty `std::function` would throw.
  const auto start = []<class List>(const char* thread, const std::function<List()>& read) {
    return read ? on_thread(thread, read) : Awaited<List>();
  };
  auto usb_drives = start("connected-usb", readers.usb_drives);
  auto audio = start("connected-audio", readers.audio);
  auto displays = start("connected-displays", readers.displays);

  const auto judge = [&]<class Raw, class Devices>(
                         const DeviceReaders::Reader<Raw>& reader, Awaited<Result<std::vector<Raw>>>& awaited,
                         const char* name, const char* unknown, Devices (*verdict)(const std::vector<Raw>&)) {
    // Must come before the wait, because without a reader `awaited` was never started.
    if (!reader) return not_read<Devices>(kNotChecked);
    const auto list = wait_until(awaited, name, deadline, stop);
    if (!list) return not_read<Devices>(late_answer(limit));
    // The first star opens the optional, the second the result: an answer in time can still be an
    // error, which is logged and told with the kind's own words.
    if (list->ok()) return verdict(**list);
    logging::warn("Connected devices: {}: {}", name, list->error().message);
    return not_read<Devices>(unknown);
  };
  // Braced initializers run in order, so this time is taken before the waits.
  return {.checked_at = times::rfc3339(times::now()),
          .usb_drives = judge(readers.usb_drives, usb_drives, "USB drives",
                              "This computer did not say which USB drives are plugged in", usb_verdict),
          .audio = judge(readers.audio, audio, "sound devices",
                         "This computer did not say which sound devices there are", audio_verdict),
          .displays = judge(readers.displays, displays, "displays",
                            "This computer did not say which displays are connected", display_verdict)};
}

}  // namespace device_health
