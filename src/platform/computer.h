#pragma once

#include <chrono>
#include <optional>
#include <string>

namespace platform {

/// What the system says of itself; nothing where it doesn't.
std::optional<std::string> host_name();
/// With its version, such as "Debian GNU/Linux 12 (bookworm)".
std::optional<std::string> system_name();
std::optional<std::string> kernel_version();

/// How long ago the computer started. Goes on while it sleeps, unlike steady clocks, and nobody can set it.
std::chrono::nanoseconds time_since_start();

/// Names the time since the computer was switched on: another one after each restart.
std::optional<std::string> run_id();

}  // namespace platform
