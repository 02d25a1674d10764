/*
 * Places one shared schedule in the app, then starts the task that follows it, so the commands and
 * the scheduler work on the same object.
 */
#include "scans/start.h"

#include "scans/scans.h"
#include "scans/schedule/scheduler.h"

namespace scans {

Result<> follow_scan_schedule(shell::App& app) {
  auto schedule = std::make_shared<schedule::ScanSchedule>(app.find<db::Database>());
  app.place(schedule);
  return app.tasks().start("", [&app, schedule](const std::stop_token& stop) {
    // These locals keep both objects alive until the loop returns, as the scheduler gets only
    // references.
    const auto state = app.find<state::AppState>();
    const auto link = app.find<protection_service::ServiceLink>();
    schedule::follow_schedule(
        {.schedule = *schedule,
         .state = *state,
         .link = *link,
         .start_scan = [&](const std::string& type) { return launch_scheduled_scan(app, type); }},
        stop);
  });
}

}  // namespace scans
