#include "breach_watch/start.h"

#include <random>

#include "breach_watch/breach_alerts.h"
#include "breach_watch/check_in.h"
#include "shell/notify.h"
#include "sign_in/session.h"

namespace breach_watch {

namespace {

/// Computers that start together don't all ask at once. Both ends are possible.
std::chrono::seconds between(int shortest, int longest) {
  std::random_device random;
  return std::chrono::seconds(std::uniform_int_distribution(shortest, longest)(random));
}

}  // namespace

Result<> start_checking_in(shell::App& app) {
  return app.tasks().start("check-in", [client = app.find<api::ApiClient>(),
                                        session = app.find<sign_in::Session>()](const std::stop_token& stop) {
    check_in::keep_checking_in(*client, session->signed_in(), system_clock(), stop, between(20, 89));
  });
}

Result<> start_watching(shell::App& app) {
  return app.tasks().start("breach-watch", [&app](const std::stop_token& stop) {
    const auto show = [&](const shell::Notification& notice) { return notify::hand_over(app, notice); };
    breach_alerts::keep_watching(*app.find<api::ApiClient>(), app.find<db::Database>(), show, system_clock(),
                                 stop, between(180, 419));
  });
}

}  // namespace breach_watch
