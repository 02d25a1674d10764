#include "api/this_computer.h"

#include "base/text.h"
#include "platform/computer.h"

namespace api {

namespace {

std::string cut(const std::string& text, std::size_t longest) {
  return std::string(text::first_characters(text, longest));
}

}  // namespace

std::string hostname() { return cut(platform::host_name().value_or("Unknown computer"), 120); }

OperatingSystem os_name_and_version() {
  OperatingSystem system;
  if (const auto name = platform::system_name()) system.name = cut(*name, 60);
  if (const auto kernel = platform::kernel_version()) system.version = cut("build " + *kernel, 120);
  return system;
}

}  // namespace api
