#pragma once

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace watching {

/// Whose setting something is.
enum class Scope { User, Computer };
constexpr std::array<std::pair<Scope, std::string_view>, 2> names(Scope) {
  return {{{Scope::User, "user"}, {Scope::Computer, "computer"}}};
}

struct RegistryValues {
  /// Each a key's path and a value's name.
  std::vector<std::pair<std::string, std::string>> values;
  bool machine_wide = false;
};
struct RegistryKey {
  std::string path;
  bool machine_wide = false;
};
struct StartupShortcut {
  std::string path;
};
struct ScheduledTask {
  std::string name;
};
struct SystemService {
  std::string name;
};
struct UserProxy {};
struct Policy {
  bool machine_wide = false;
};
struct Certificate {
  bool machine_wide = false;
};
struct Place;
struct Several {
  std::vector<Place> places;
};

/// Where in the system's settings something sits. Only Windows has such places.
struct Place {
  std::variant<RegistryValues, RegistryKey, StartupShortcut, ScheduledTask, SystemService, UserProxy, Policy,
               Certificate, Several>
      where;

  /// Set by whoever manages the computer: of Several, when one of them is.
  bool is_policy() const;
};

/// The computer's, as soon as one of Several is.
Scope scope_of(const Place& place);

}  // namespace watching
