/*
 * Counts the looks at a waiting update, one version at a time, and turns a long wait into one
 * warning that carries every count of what held it back.
 */
#include "updates/held_back.h"

#include "error_report/error_report.h"

namespace updates {

void HeldBack::look_at(const std::string& version) {
  // The fresh object also clears the reasons' counts and reported, so the next version can be
  // reported in its turn.
  if (version != to) *this = {.to = version};
  ++looks;
}

void HeldBack::report(bool service_installs_updates) {
  // At one look a minute, 180 looks make three hours.
  constexpr uint32_t kThreeHours = 180;
  if (!service_installs_updates || looks < kThreeHours || reported) return;
  reported = true;
  error_report::record_problem(
      error_report::Problem::make(error_report::Level::Warning, "update_waiting",
                                  "A downloaded update has waited 3 hours to be installed")
          .with("to", to)
          .with("looks", looks)
          .with("window_in_front", window_in_front)
          .with("window_open", window_open)
          .with("scan_or_gaming_mode", scan_or_gaming_mode)
          .with("feed_not_reached", feed_not_reached)
          .with("tried_lately", tried_lately)
          .with("given_up", given_up));
}

}  // namespace updates
