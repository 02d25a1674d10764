#pragma once

#include <string_view>

/// The program's version, for everything that shows or reports it.
inline constexpr std::string_view kVersion = "0.4.16";
