#pragma once

#include <filesystem>

namespace platform {

enum class FirewallState { Enabled, Disabled, Unknown };

/// Whether a firewall keeps other computers out, by what everybody may read: ufw's configuration, with `root`
/// as the top folder, and firewalld's own answer. Unknown where neither tells: the rules themselves are for
/// the administrator alone. May wait for some seconds, so never on the main thread.
FirewallState firewall_state(const std::filesystem::path& root = "/");

}  // namespace platform
