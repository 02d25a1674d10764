/*
 * Once a minute asks the schedule for an owed run, then either starts the scan and waits for its
 * end, or settles the run at once because the service makes it. A run made here is settled only
 * after that wait. Each earlier exit leaves it owed, so the next minute tries again.
 */
#include "scans/schedule/scheduler.h"

#include "base/logging.h"

namespace schedule {

namespace {

using namespace std::chrono_literals;

/// Waits until the scan that runs now is completed or cancelled; another one may have begun by then.
void wait_for_scan(const SchedulerServices& services, const std::stop_token& stop) {
  // The stop source identifies the run: copies compare equal only when they share one stop state,
  // so a newer scan ends this wait even though it is under way.
  const std::stop_source run = services.state.scan.lock_anyway()->run;
  const auto goes_on = [&] {
    const auto scan = services.state.scan.lock_anyway();
    return scan->run == run && scan->is_under_way();
  };
  while (goes_on() && services.clock.wait(stop, 1s)) {
  }
}

void make_run(const ScheduleConfig& schedule, const SchedulerServices& services,
              const std::stop_token& stop) {
  logging::info("Scheduled scan triggered: {} ({})", schedule.scan_type, schedule.frequency);
  const auto is_busy = [&] {
    const auto scan = services.state.scan.lock_anyway();
    return scan->is_under_way() && !scan->is_completing();
  };
  if (is_busy()) {
    logging::info("Skipping scheduled scan — a scan is already in progress");
    return;
  }
  if (const Result<> started = services.start_scan(schedule.scan_type); !started.ok()) {
    logging::warn("Scheduled scan not started: {}", started.error().display());
    return;
  }
  wait_for_scan(services, stop);
  // A stop ends the wait too, perhaps in mid-scan. Settling then would drop a run that was never
  // completed.
  if (stop.stop_requested()) return;
  services.schedule.settle();
  logging::info("Scheduled scan completed");
}

}  // namespace

void follow_schedule(const SchedulerServices& services, const std::stop_token& stop) {
  logging::info("Scan scheduler started");
  while (services.clock.wait(stop, 1min)) {
    if (services.state.gaming_mode) continue;
    const std::optional<ScheduleConfig> due = services.schedule.due_now();
    if (!due) continue;
    if (services.schedule.runs_here(services.link)) make_run(*due, services, stop);
    else services.schedule.settle();  // the service makes it, and nobody once more when that falls silent
  }
  logging::info("Scan scheduler stopped");
}

}  // namespace schedule
