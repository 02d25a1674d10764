/*
 * Starts the two background tasks that serve the console, and ties their loops to the objects held
 * by the app. The reporting task builds each report from the present state and hands new orders to
 * a further task, which carries them out and then signals the reporting loop to tell the results.
 * The listing task shares the store and the report signal with it.
 */
#include "console/start.h"

#include "base/logging.h"
#include "console/carrying_out.h"
#include "console/effort.h"
#include "console/report_loop.h"
#include "console/shared_programs.h"
#include "device_health/held_check.h"
#include "protection/status.h"
#include "scans/scans.h"
#include "setup_checks/system_checks.h"
#include "setup_checks/temporary_files.h"

namespace console {

namespace {

// Without engines, or when the status can't be built, the report still goes out, with its
// protection part left at the defaults such as "unknown".
FleetReport report_of(const shell::App& app) {
  const auto engines = protection::Engines::from_app(app);
  const auto status = engines.ok() ? protection::build_status(*engines).optional() : std::nullopt;
  return build_report(*app.find<db::Database>(), *app.find<KeptChecks>(), status, system_clock());
}

/// On a thread of its own, which also has the results reported at its end.
void begin(std::vector<ConsoleAction> orders, const fleet::Membership& membership, shell::App& app) {
  // The task outlives this call, so it owns the orders and a copy of the membership; only the app
  // is held by reference.
  const auto work = [&app, orders = std::move(orders), membership](const std::stop_token& stop) {
    const Hands hands = {
        .state = *app.find<state::AppState>(),
        .store = *app.find<db::Database>(),
        .vault = *app.find<quarantine::QuarantineVault>(),
        .launch_scan = [&](const auto& type,
                           const auto& paths) { return scans::launch_scan(app, type, paths); },
        .forget_checks =
            [&] {
              app.find<KeptChecks>()->forget();
              app.find<device_health::HeldCheck>()->forget();
            },
        .clock = system_clock(),
        .effort = *app.find<Effort>()};
    carry_out(orders, membership, hands, stop);
    // Raised after carry_out() has returned, so that the report it brings about can find the
    // results.
    app.find<fleet::ReportSignal>()->orders_answered.raise();
  };
  const Result<> begun = app.tasks().start("", work);
  // They are written down, so the next start answers them.
  if (!begun.ok()) logging::error("The console's orders could not begin: {}", begun.error().display());
}

}  // namespace

Result<> start_reporting(shell::App& app) {
  // Both objects are placed before the task starts, because the loop looks them up and
  // dereferences them without a check. The checks get the stop token of the app's tasks, as they
  // may take long.
  app.place(std::make_shared<KeptChecks>([stop = app.tasks().stopping()] {
    return setup_checks::checks({setup_checks::temporary_folder()}, stop);
  }));
  app.place(std::make_shared<Effort>(system_clock()));
  return app.tasks().start("fleet-report", [&app](const std::stop_token& stop) {
    const auto carry_out = [&](std::vector<ConsoleAction> orders, const fleet::Membership& membership) {
      begin(std::move(orders), membership, app);
    };
    // The loop keeps references into this temporary, which lives until keep_reporting() returns.
    // `carry_out` only starts a task, so orders that take long don't hold up the reports.
    keep_reporting({.store = *app.find<db::Database>(),
                    .link = *app.find<protection_service::ServiceLink>(),
                    .client = *app.find<api::ApiClient>(),
                    .signal = *app.find<fleet::ReportSignal>(),
                    .build_report = [&] { return report_of(app); },
                    .carry_out = carry_out,
                    .clock = system_clock(),
                    .effort = *app.find<Effort>()},
                   stop);
  });
}

Result<> start_listing_programs(shell::App& app) {
  return app.tasks().start("fleet-programs", [&app](const std::stop_token& stop) {
    keep_programs_listed(*app.find<db::Database>(), *app.find<protection_service::ServiceLink>(),
                         *app.find<fleet::ReportSignal>(), system_clock(), stop);
  });
}

}  // namespace console
