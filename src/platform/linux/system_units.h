#pragma once

#include <filesystem>
#include <optional>
#include <string>

/// What systemd starts on this computer: services, and timers that start them again and again.
namespace platform {

struct UnitState {
  bool is_active = false;
  /// It starts with the computer.
  bool is_enabled = false;
};

/// Whether systemd runs this computer. Elsewhere its units do nothing, though they may be there.
bool has_systemd(const std::filesystem::path& root);

/// Of a unit that isn't there, neither. Nothing when systemd doesn't answer, for which this waits 5 seconds
/// at most.
std::optional<UnitState> state_of_unit(const std::string& name, const std::filesystem::path& root);

}  // namespace platform
