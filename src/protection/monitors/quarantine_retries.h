#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection/monitors/moment.h"

namespace monitors {

/// How often each harmful file could not be moved into quarantine: it is tried again six times within four
/// minutes, then never.
class QuarantineRetries {
 public:
  /// When to try next; nothing when that was the last try. Another account may keep files closed by the
  /// thousand, and only so many of those are tried again.
  std::optional<Moment> failed(const std::string& path, Moment now, bool is_others = false);
  /// The file was dealt with, or is no longer harmful, or gone.
  void settled(const std::string& path);

 private:
  struct Entry {
    std::string path;
    std::size_t tries = 0;
    Moment due;
  };

  std::vector<Entry> entries_;
};

}  // namespace monitors
