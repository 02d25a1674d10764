#pragma once

#include <filesystem>

namespace platform {

enum class FirewallState { Enabled, Disabled, Unknown };

/// Whether a firewall keeps other computers out, by what everybody may read, as the rules in force are for
/// the administrator alone: ufw's configuration, firewalld's own answer, and the files whose rules a service
/// puts in. Off where none of them keeps anything out; unknown where one may, but doesn't tell. May wait for
/// some seconds, so never on the main thread. Tests bring a `root` folder of their own.
FirewallState firewall_state(const std::filesystem::path& root = "/");

}  // namespace platform
