#pragma once

#include <string>

namespace ids {

/// A random (version 4) UUID in lower-case hyphenated text.
std::string uuid();

}  // namespace ids
