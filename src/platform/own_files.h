#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>

namespace platform {

struct OwnFiles {
  uint64_t count = 0;
  /// What they take on the disk, in bytes, all together.
  uint64_t size = 0;
  /// Whether everything was looked at that can be.
  bool is_complete = true;
};

/// Counts this person's files in a folder and in all below it. Enters nothing that is mounted there, and
/// passes over what can't be read. `go_on` is asked before each file and folder.
OwnFiles count_own_files(const std::filesystem::path& folder, const std::function<bool()>& go_on);

}  // namespace platform
