#include "console/kept_checks.h"

#include "base/panic.h"

namespace console {

const setup_checks::VulnerabilityResult& KeptChecks::latest(times::Time now) {
  constexpr std::chrono::hours kShared{1};
  const bool is_recent = made_at_ <= now && now - made_at_ < kShared;
  // Taken first: who forgets them while they run means the next ones.
  if (!outdated_.exchange(false) && is_recent) return result_;
  try {
    result_ = setup_checks::VulnerabilityResult::of(run_());
    made_at_ = now;
  } catch (...) {
    // A check that fails must not end the reports.
    report_panic();
    outdated_ = true;
  }
  return result_;
}

}  // namespace console
