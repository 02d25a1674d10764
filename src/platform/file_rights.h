#pragma once

#include <filesystem>

#include "base/files.h"

namespace platform {

/// Gives a file that takes another's place the owner, the permissions, the access list and the person's own
/// marks of that one, as far as the system allows. Never gives anybody more rights than they had. A link in
/// its place has none to take.
void take_over_rights(const std::filesystem::path& from, const OpenFile& to);

}  // namespace platform
