#pragma once

#include <string>

#include "engine/scan_run.h"

namespace monitors {

struct FindingOutcome {
  /// Malicious, and no file of the system.
  bool is_to_go = false;
  bool is_quarantined = false;
  /// Malicious, and not reported before.
  bool is_new_malware = false;
};

/// Quarantines what is to go, and reports everything else once: a finding that is reported already, and still
/// open, is neither reported nor new again. Its report then is of the file as it is now, which may have come
/// back or been written anew; more than a day after the report that is news. What the person has allowed
/// since the look at it is left alone. `source` is "realtime" or "usb".
FindingOutcome settle_finding(types::Detection found, types::Verdict verdict, const std::string& source,
                              db::Database& store, const engine::QuarantineThreat& quarantine);

}  // namespace monitors
