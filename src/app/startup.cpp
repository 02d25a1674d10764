/*
 * Runs the work on one thread while another waits three seconds to show the window. Both reach the
 * same Startup through the app, so it has to be there before begin() is called. The outcome goes
 * into its status, which the window's side gets with a command.
 */
#include "app/startup.h"

#include "app/login_start.h"
#include "app/page_visibility.h"
#include "base/clock.h"
#include "base/logging.h"
#include "base/panic.h"

namespace startup {

namespace {

void set(shell::App& app, StartupStatus status) {
  *app.find<Startup>()->status.lock_anyway() = std::move(status);
}

/// An exception that escapes the work counts as its failure.
Result<> carry_out(const Work& work, shell::App& app) {
  // An exception that got past here would skip set(), and the status would stay neither ready nor
  // failed, as if the start were still running.
  try {
    return work(app);
  } catch (...) {
    const std::string why = report_panic();
    return error::config(why.empty() ? "an unexpected error" : why);
  }
}

void start(const Work& work, shell::App& app) {
  const Result<> started = carry_out(work, app);
  if (started.ok()) return set(app, {.ready = true, .failed = std::nullopt});
  // What could not go on because the program ends is no failure of the start.
  if (app.tasks().stopping().stop_requested()) return;
  const std::string& why = started.error().message;
  logging::error("Quelvane could not start: {}", why);
  set(app, {.ready = false, .failed = why});
  // Comes after set(), so a window that asks at once finds the failure. It also appears after a
  // start at login, where the timer leaves it hidden.
  show(app);
}

}  // namespace

void begin(shell::App& app, Work work) {
  const Result<> timer = app.tasks().start("", [&app](std::stop_token stop) {
    if (system_clock().wait(stop, std::chrono::seconds(3)) && !login_start::started_at_login()) show(app);
  });
  const Result<> starting =
      app.tasks().start("", [&app, work = std::move(work)](std::stop_token) { start(work, app); });
  if (!timer.ok()) panic("no thread for the window's timer: {}", timer.error().message);
  if (!starting.ok()) panic("no thread for the start: {}", starting.error().message);
}

void show(shell::App& app) {
  // exchange() gives the old value, so if the timer and a failed start meet here, just one of them
  // sees false and shows the window.
  if (!app.find<Startup>()->shown.exchange(true)) page_visibility::show(app);
}

void add_commands(shell::Commands& commands) {
  commands.add_immediate("startup_status", [](Shared<Startup> startup) -> StartupStatus {
    return *startup->status.lock_anyway();
  });
  commands.add_immediate("startup_restart", [](shell::App& app) { app.restart(); });
}

}  // namespace startup
