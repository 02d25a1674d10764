#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "db/threat_log.h"

namespace db {

/// A report or an alert that the store's file refused. It waits in memory until the file takes it; whoever
/// reads the threat log finds it there like any other.
struct UnwrittenThreat {
  ThreatLogEntry entry;
  /// The content that was found, if it is known.
  std::optional<std::string> sha256;
  /// The file went into quarantine since it was found, and another stands in its place.
  bool came_back = false;
  std::string why_refused = {};
};

/// Oldest first.
using UnwrittenThreats = std::vector<std::shared_ptr<const UnwrittenThreat>>;

/// What a reader gets who wants these rows of the log, with those that the file holds in `written`.
std::vector<ThreatLogEntry> with_unwritten(std::vector<ThreatLogEntry> written,
                                           const UnwrittenThreats& unwritten, ThreatFilter filter,
                                           uint32_t limit);

}  // namespace db
