/*
 * Hands the question to the protection service when the link is delegated, and otherwise answers
 * by itself.
 */
#include "device_health/memory_test.h"

namespace device_health {

Result<MemoryTest> memory_test(protection_service::ServiceLink& link, std::optional<bool> schedule) {
  if (link.delegated())
    return link.call<MemoryTest>({"memory_test", {{"schedule", record::to_json(schedule)}}});
  // Tests whether a wish was given, not its value: clearing the test is refused like setting it.
  if (schedule) {
    return error::config(
        "Only an administrator may change when Windows tests its memory, and Quelvane's background service "
        "is not running to ask for one. Open Windows Memory Diagnostic from the Start menu and choose "
        "\"Check for problems the next time I start my computer\".");
  }
  return MemoryTest{.available = false, .message = "Windows Memory Diagnostic is on Windows only."};
}

}  // namespace device_health
