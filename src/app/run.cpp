#include "app/run.h"

#include <chrono>

#include "app/all_commands.h"
#include "app/context.h"
#include "app/set_up.h"
#include "app/startup.h"
#include "base/tell_terminal.h"
#include "base/unstoppable.h"
#include "platform/answering.h"
#include "platform/arguments.h"
#include "platform/folders.h"
#include "platform/memory.h"
#include "platform/program.h"
#include "platform/single_instance.h"
#include "protection_service/terminal.h"
#include "shell/notify.h"
#include "state/app_state.h"
#include "updates/update_service.h"

namespace app {

namespace {

Result<std::unique_ptr<platform::SingleInstance>> claim_data_folder(const std::string& identifier) {
  const auto folder = TRY(platform::data_folder(identifier));
  auto instance = TRY(platform::SingleInstance::claim(folder, platform::arguments()));
  if (instance == nullptr && platform::SingleInstance::another_build_runs(folder)) {
    tell_terminal(
        "Another build of Quelvane is running already, and shows its window. To see this one, quit that one "
        "first (in the menu of its icon, or by closing its window where the desktop shows no icon).");
  }
  return instance;
}

void start_anew() {
  const auto program = platform::program_file();
  const Result<> launched = program.ok() ? platform::launch(*program, {}) : program.error();
  if (!launched.ok()) tell_terminal("Quelvane could not start again: {}", launched.error().message);
}

/// Every end of the program goes this way. A thread may hang for ever, and not even the system may get rid of
/// it then, so the process ends beside it, and the program starts anew as another one. Where none hangs it
/// stays the same one, since a terminal or a desktop may be waiting for it.
[[noreturn]] void leave(shell::App& app, int code) {
  using Clock = std::chrono::steady_clock;
  platform::lose_patience();
  auto ending = unstoppable::Question<bool>::ask("ending", [&app](auto) {
    app.stop();
    return true;
  });
  const bool has_stopped = ending.ok() && ending->wait_until(Clock::now() + std::chrono::seconds(10), {});
  if (app.is_restarting()) {
    const auto end_of_patience = Clock::now() + std::chrono::seconds(1);
    if (has_stopped && unstoppable::all_ended(end_of_patience)) platform::relaunch().ignore();
    start_anew();
  }
  platform::end_process(code);
}

/// Returns the exit code where the program doesn't come to run.
int run_application(shell::Context context, Parts& parts) {
  const auto instance = claim_data_folder(context.identifier);
  // A folder that can't be used is told in the window, by the start of the services.
  const bool folder_failed = !instance.ok() && instance.error().kind == error::Kind::Io;
  if (!instance.ok() && !folder_failed) {
    tell_terminal("{}", instance.error().message);
    return 1;
  }
  if (instance.ok() && *instance == nullptr) return 0;

  shell::Commands commands = app::all_commands();
  if (parts.add_commands) parts.add_commands(commands);
  shell::App app(std::move(context), std::move(commands), handlers(), parts.make_desktop());
  app.place(std::make_shared<state::AppState>());
  app.place(std::make_shared<notify::PendingPage>());
  app.place(std::make_shared<startup::Startup>());
  app.place(parts.reach_service(app.tasks().stopping()));
  if (instance.ok()) {
    const auto listening = (*instance)->listen(
        app.tasks(), [&app](const auto& arguments) { app.handlers().second_launch(app, arguments); });
    if (!listening.ok()) tell_terminal("Later launches are not heard: {}", listening.error().message);
  }
  leave(app, app.run());
}

}  // namespace

int run(Parts parts) {
  platform::give_back_large_blocks();
  const auto& arguments = platform::arguments();
  if (update_service::run_if_asked(arguments)) return 0;
  if (const auto status = protection_service::run_if_asked(arguments, *parts.reach_service({})))
    return *status;

  return run_application(build_context(std::move(parts.pages)), parts);
}

}  // namespace app
