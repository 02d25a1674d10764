/*
 * Runs one Notifier inside a task that waits 15 seconds before each look, the first included;
 * `app` is captured by reference and must outlive the task.
 */
#include "alerts/start.h"

#include "alerts/notifier.h"
#include "shell/notify.h"

namespace alerts {

Result<> start(shell::App& app) {
  return app.tasks().start("alerts", [&app](const std::stop_token& stop) {
    Notifier notifier(app.find<db::Database>(), app.find<protection_service::ServiceLink>(),
                      [&](const shell::Notification& notice) { return notify::hand_over(app, notice); });
    while (system_clock().wait(stop, std::chrono::seconds(15))) notifier.look(system_clock().now());
  });
}

}  // namespace alerts
