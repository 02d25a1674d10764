#pragma once

#include <optional>
#include <string>
#include <unordered_map>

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
  void settled(const std::string& path) { tries_.erase(path); }

 private:
  struct Tries {
    std::size_t count = 0;
    Moment next;
  };

  std::unordered_map<std::string, Tries> tries_;
};

}  // namespace monitors
