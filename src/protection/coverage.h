#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection/engines.h"

namespace protection {

/// What a module watches, how it works, and how often it raised an alert.
struct ModuleCoverage {
  std::string id;
  std::vector<std::string> watches;
  std::string how;
  uint32_t alerts = 0;
  std::optional<std::string> last_alert = {};

  static constexpr auto fields = record::fields(
      record::field("id", &ModuleCoverage::id), record::field("watches", &ModuleCoverage::watches),
      record::field("how", &ModuleCoverage::how), record::field("alerts", &ModuleCoverage::alerts),
      record::field("last_alert", &ModuleCoverage::last_alert));
};

/// For every module, in their usual order. Alerts that can't be counted are told as none. Waits for a
/// monitor that starts or stops, and for the service while that carries the protection work.
std::vector<ModuleCoverage> module_coverage(const Engines& engines);

/// A folder of real-time protection.
struct WatchedFolder {
  std::string folder;
  /// Where its links lead: by this name files are found there, and excluded.
  std::string place;

  static constexpr auto fields = record::fields(record::field("folder", &WatchedFolder::folder),
                                                record::field("place", &WatchedFolder::place));
};

/// For comparing them with exclusions. Waits for the disk.
std::vector<WatchedFolder> watched_folders(const Engines& engines);

}  // namespace protection
