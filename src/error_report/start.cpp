/*
 * Starts the sender loop as the app's task "problem-sender", with the app's API client and the
 * system clock.
 */
#include "error_report/start.h"

#include "api/client.h"
#include "error_report/sender.h"

namespace error_report {

Result<> send_problem_reports(shell::App& app) {
  return app.tasks().start("problem-sender", [client = app.find<api::ApiClient>()](std::stop_token stop) {
    send_waiting(*client, system_clock(), std::move(stop));
  });
}

}  // namespace error_report
