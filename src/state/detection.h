#pragma once

#include <filesystem>
#include <string>

#include "state/types.h"

namespace types {

/// A threat and the file on the disk that is or holds it, as it was when it was found.
struct Detection {
  types::ThreatInfo threat;
  std::string sha256;
  /// The same path as `threat.path`.
  std::filesystem::path file;
};

}  // namespace types
