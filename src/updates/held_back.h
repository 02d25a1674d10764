#pragma once

#include <cstdint>
#include <string>

namespace updates {

/// Counts what keeps an update waiting that is ready, for one version at a time. Where the background service
/// installs updates, a version that nobody lets in for hours becomes a problem report.
struct HeldBack {
  std::string to;
  /// Once a minute.
  uint32_t looks = 0;
  uint32_t window_in_front = 0;
  uint32_t window_open = 0;
  uint32_t scan_or_gaming_mode = 0;
  uint32_t feed_not_reached = 0;
  uint32_t tried_lately = 0;
  uint32_t given_up = 0;
  bool reported = false;

  /// Another version starts the count anew.
  void look_at(const std::string& version);
  /// Reports a wait of 3 hours, once for each version.
  void report(bool service_installs_updates);
};

}  // namespace updates
