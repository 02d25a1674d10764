#pragma once

#include <string_view>

/// What tells one release from another. The build sets both, and only version.cpp knows them: another version
/// costs one file and a link.

/// The program's version, for everything that shows or reports it.
extern const std::string_view kVersion;
/// Checks the program's own updates. Nothing can change it while the program runs.
extern const std::string_view kUpdatePublicKey;
