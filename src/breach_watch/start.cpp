/*
 * Starts the check-in loop and the breach watch as two named tasks. Each gets a stop token that
 * ends its loop and a random first pause, which spreads the first requests of programs started
 * together.
 */
#include "breach_watch/start.h"

#include "base/random.h"
#include "breach_watch/breach_alerts.h"
#include "breach_watch/check_in.h"
#include "shell/notify.h"
#include "sign_in/session.h"

namespace breach_watch {

using namespace std::chrono_literals;

Result<> start_checking_in(shell::App& app) {
  return app.tasks().start("check-in", [client = app.find<api::ApiClient>(),
                                        session = app.find<sign_in::Session>()](const std::stop_token& stop) {
    // The keychain may be locked for a while after the login.
    const auto resume = [&] { session->resume(); };
    check_in::keep_checking_in(*client, resume, session->signed_in(), system_clock(), stop,
                               random_wait(20s, 89s));
  });
}

Result<> start_watching(shell::App& app) {
  // The app is captured by reference and must outlive the task.
  return app.tasks().start("breach-watch", [&app](const std::stop_token& stop) {
    const auto show = [&](const shell::Notification& notice) { return notify::hand_over(app, notice); };
    // The client found here is held by a temporary, which lives until keep_watching returns.
    breach_alerts::keep_watching(*app.find<api::ApiClient>(), app.find<db::Database>(), show, system_clock(),
                                 stop, random_wait(180s, 419s));
  });
}

}  // namespace breach_watch
