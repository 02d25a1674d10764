#pragma once

#include "db/database.h"

/// The computer's membership in a company's fleet.
namespace fleet {

/// Whether a company's console watches this computer: it is enrolled, and not as the user's own. False when
/// the store can't tell.
bool company_watches(db::Database& store);

/// The names under which the computer reports: to a console, at a sign-in, with problems.
std::string hostname();
/// Each part only where the system tells it.
struct OperatingSystem {
  std::optional<std::string> name;
  /// "build " and the kernel's version
  std::optional<std::string> version;
};
OperatingSystem os_name_and_version();

}  // namespace fleet
