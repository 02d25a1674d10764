/*
 * Reads this computer's names from the platform and cuts each to a fixed length.
 */
#include "api/this_computer.h"

#include "base/text.h"
#include "platform/computer.h"

namespace api {

std::string hostname() { return text::cut(platform::host_name().value_or("Unknown computer"), 120); }

OperatingSystem os_name_and_version() {
  OperatingSystem system;
  if (const auto name = platform::system_name()) system.name = text::cut(*name, 60);
  // The prefix is added before the cut, so it counts toward the 120.
  if (const auto kernel = platform::kernel_version()) system.version = text::cut("build " + *kernel, 120);
  return system;
}

}  // namespace api
