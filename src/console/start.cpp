#include "console/start.h"

#include "base/logging.h"
#include "console/carrying_out.h"
#include "console/report_loop.h"
#include "scans/scans.h"

namespace console {

namespace {

void start_carrying_out(shell::App& app, std::vector<ConsoleAction> orders, fleet::Membership membership) {
  const Result<> started = app.tasks().start(
      "",
      [&app, orders = std::move(orders), membership = std::move(membership)](const std::stop_token& stop) {
        const Hands hands = {
            .state = *app.find<state::AppState>(),
            .store = *app.find<db::Database>(),
            .vault = *app.find<quarantine::QuarantineVault>(),
            .launch_scan = [&](const auto& type,
                               const auto& paths) { return scans::launch_scan(app, type, paths); },
            .forget_checks = [] {},
            .clock = system_clock()};
        carry_out(orders, membership, hands, stop);
        app.find<fleet::ReportSignal>()->report_now.raise();
      });
  // The next start answers them.
  if (!started.ok()) logging::error("The console's orders could not begin: {}", started.error().display());
}

}  // namespace

Result<> start_reporting(shell::App& app) {
  return app.tasks().start("fleet-report", [&app](const std::stop_token& stop) {
    keep_reporting({.store = *app.find<db::Database>(),
                    .link = *app.find<protection_service::ServiceLink>(),
                    .client = *app.find<api::ApiClient>(),
                    .signal = *app.find<fleet::ReportSignal>(),
                    .build_report = [] { return FleetReport(); },
                    .carry_out =
                        [&](std::vector<ConsoleAction> orders, const fleet::Membership& membership) {
                          start_carrying_out(app, std::move(orders), membership);
                        },
                    .clock = system_clock()},
                   stop);
  });
}

}  // namespace console
