#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

/// What the system starts when the user logs in. The registration belongs to the system: the person can
/// remove it there. An Io error when its file can't be read or changed.
struct LoginItem {
  std::string identifier;
  std::string name;
  /// The one argument that the program is started with.
  std::string argument;
};

Result<bool> starts_at_login(const LoginItem& item);
/// Whether it is registered for a program that was moved or deleted since, so that nothing starts.
Result<bool> starts_nothing_at_login(const LoginItem& item);
/// Registers this very program; again, where it was registered already.
Result<> start_at_login(const LoginItem& item);
/// Fine when it wasn't registered.
Result<> stop_starting_at_login(const LoginItem& item);

/// The file of each registration, this program's among them, in no order. Those that can't be read are left
/// out. Ours is named after our identifier.
std::vector<std::filesystem::path> login_entries();

}  // namespace platform
