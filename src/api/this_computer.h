#pragma once

#include <optional>
#include <string>

/// The names under which this computer reports: at a sign-in, with problems, to a company's console.
namespace api {

std::string hostname();

/// Each part only where the system tells it.
struct OperatingSystem {
  std::optional<std::string> name;
  /// "build " and the kernel's version
  std::optional<std::string> version;
};
OperatingSystem os_name_and_version();

}  // namespace api
