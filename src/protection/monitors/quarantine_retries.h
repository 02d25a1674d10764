#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection/monitors/path_queue.h"

namespace monitors {

/// Harmful files that could not be moved into quarantine, and when each is tried again: six times within four
/// minutes, then never.
class QuarantineRetries {
 public:
  /// Plans the next try after a failed one. False when that was the last.
  bool failed(const std::string& path, Moment now);
  /// The file was dealt with, or is no longer harmful, or gone.
  void settled(const std::string& path);

  /// The files whose time has come, in the order in which they failed. Each stays planned until it failed or
  /// settled.
  std::vector<std::string> take_due(Moment now);
  std::optional<Moment> next_due() const;

 private:
  struct Entry {
    std::string path;
    std::size_t tries = 0;
    Moment due;
  };

  std::vector<Entry> entries_;
};

}  // namespace monitors
