/*
 * Builds the single UpdateState of the run from the application's services, places it in the app
 * and starts two background tasks that share it. One follows the feed and the other announces what
 * it finds, both holding the same WakeUp. choice() reads the placed state from outside. The
 * database and the ApiClient must be placed before start_updates() runs, as the state is built out
 * of them.
 */
#include "updates/start.h"

#include "api/client.h"
#include "base/random.h"
#include "db/database.h"
#include "platform/program.h"
#include "protection_service/link.h"
#include "scans/scans.h"
#include "shell/notify.h"
#include "state/app_state.h"
#include "updates/check_loop.h"
#include "updates/put_in_place.h"
#include "updates/ready_update.h"
#include "updates/remembered.h"
#include "updates/signed_updater.h"

namespace updates {

namespace {

using namespace std::chrono_literals;

// Needs at least one configured endpoint, of which only the first is used. The updater keeps the
// HTTP client by reference, so the ApiClient must outlive the state.
std::shared_ptr<UpdateState> make_state(shell::App& app, const std::filesystem::path& program) {
  const shell::Context& context = app.context();
  return std::make_shared<UpdateState>(UpdateState::Services{
      .store = app.find<db::Database>(),
      .updater = std::make_shared<SignedUpdater>(
          SignedUpdater::Settings{.address = context.updater.endpoints.front(),
                                  .public_key = context.updater.public_key,
                                  .running_version = context.version,
                                  .program = program},
          app.find<api::ApiClient>()->http()),
      .running_version = context.version,
      .tell_pages =
          [&app](const UpdateStatus& status) {
            app.desktop().emit("update://status", record::to_json(status));
          },
      .notify = [&app](const auto& title,
                       const auto& body) { notify::show_at(app, title, body, "/whats-new"); },
      .restart = [&app] { app.restart(); }});
}

/// What can't be found out counts as a reason to wait.
bool is_busy(const shell::App& app) {
  state::AppState& state = *app.find<state::AppState>();
  const auto scan = scans::scan_progress(state, *app.find<protection_service::ServiceLink>());
  return state.gaming_mode || !scan.ok() || scan->status == types::ScanStatus::Scanning ||
         scan->status == types::ScanStatus::Paused;
}

}  // namespace

Result<> start_updates(shell::App& app) {
  // Unknown, no update can go in, and the person hears of it then.
  const std::filesystem::path program = platform::program_file().value_or({});
  const auto state = make_state(app, program);
  // Placed before the tasks start. If one of them can't start, the state stays placed, and
  // choice() answers all the same.
  app.place(state);
  const auto feed_changed = std::make_shared<WakeUp>();
  TRY(app.tasks().start("", [&app, state, feed_changed](const std::stop_token& stop) {
    announce_when_nobody_minds({.state = *state,
                                .store = *app.find<db::Database>(),
                                .window = [&app] { return app.desktop().window_view(); },
                                .is_busy = [&app] { return is_busy(app); },
                                .feed_changed = *feed_changed},
                               stop);
  }));
  return app.tasks().start("", [state, feed_changed, program](const std::stop_token& stop) {
    // The clean-up comes first in the same task, so this loop begins only once it is done.
    remove_unfinished_updates(program);
    // Each start draws its own wait between 120 and 599 seconds, roughly 2 to 10 minutes, so
    // programs started together don't share one.
    follow_feed(*state, *feed_changed, random_wait(120s, 599s), stop);
  });
}

std::optional<Choice> choice(const shell::App& app) {
  const auto state = app.find<UpdateState>();
  const auto store = app.find<db::Database>();
  if (state == nullptr || store == nullptr) return std::nullopt;
  // An id that could not be read looks the same here as one that was never given.
  return Choice{.automatic = state->snapshot().auto_check,
                .install_id = kept_install_id(*store).value_or(std::nullopt)};
}

}  // namespace updates
