#pragma once

#include <atomic>
#include <functional>

#include "base/times.h"
#include "setup_checks/vulnerability_result.h"

namespace console {

/// The checks of this computer's set-up. They take up to a minute, so the reports of an hour share them.
/// Belongs to the report loop; others only forget().
class KeptChecks {
 public:
  using Run = std::function<std::vector<setup_checks::VulnerabilityCheck>()>;
  explicit KeptChecks(Run run) : run_(std::move(run)) {}

  /// Checks anew when it is time. If that fails, the last result stays, and the next report tries again.
  const setup_checks::VulnerabilityResult& latest(times::Time now);

  /// Has the next report check anew.
  void forget() { outdated_ = true; }

 private:
  Run run_;
  std::atomic<bool> outdated_ = true;
  times::Time made_at_;
  setup_checks::VulnerabilityResult result_;
};

}  // namespace console
