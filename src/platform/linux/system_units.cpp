/*
 * Asks systemctl about a unit and reads the answer from its printed properties, after checking
 * that systemd runs at all.
 */
#include "platform/linux/system_units.h"

#include "platform/hidden.h"

namespace platform {

bool has_systemd(const std::filesystem::path& root) {
  std::error_code missing;
  return std::filesystem::is_directory(root / "run/systemd/system", missing);
}

std::optional<UnitState> state_of_unit(const std::string& name, const std::filesystem::path& root) {
  // Without systemd this is a definite answer, both false, unlike the empty one below.
  if (!has_systemd(root)) return UnitState();
  const auto told = hidden::output_within(
      {root / "usr/bin/systemctl", {"show", "--property=ActiveState,UnitFileState", name}},
      std::chrono::seconds(5));
  if (!told || told->exit_status != 0) return std::nullopt;
  // The property's name is part of the search, so ActiveState=inactive doesn't count as active.
  const auto says = [&](std::string_view words) {
    return told->standard_output.find(words) != std::string::npos;
  };
  return UnitState{.is_active = says("ActiveState=active"), .is_enabled = says("UnitFileState=enabled")};
}

}  // namespace platform
