#pragma once

#include <map>
#include <string>

#include "usage/report.h"

namespace usage {

/// What the system knows of programs beside what was counted. Only the Windows edition reads it.
struct Programs {
  /// By their keys.
  std::map<std::string, Running> running;
  /// Unix seconds, by their paths in ASCII lower case.
  std::map<std::string, int64_t> last_launches;
  /// Where this program itself lies.
  std::string own_folder;
};

/// Tells of each program of the report whether it runs, and whether it may not be needed: it is busy in the
/// background, and nobody has opened it for 30 days.
void advise(UsageReport& report, const Counted& counted, const Programs& programs, times::Time now);

}  // namespace usage
