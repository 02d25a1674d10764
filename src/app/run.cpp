#include "app/run.h"

#include <cstdio>
#include <cstdlib>

#include "app/all_commands.h"
#include "app/context.h"
#include "app/set_up.h"
#include "app/startup.h"
#include "base/tell_terminal.h"
#include "base/unstoppable.h"
#include "db/database.h"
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

void tell_not_restarted(const error::AppError& why) {
  tell_terminal("Quelvane could not start again: {}", why.message);
}

/// The store belongs to one process, too. A thread that hangs in the middle of a change keeps it.
void give_back_store(const shell::App& app) {
  const auto store = app.find<db::Database>();
  if (store == nullptr) return;
  auto closing = unstoppable::Question<bool>::ask("close-store", [store](auto) {
    store->close();
    return true;
  });
  if (closing.ok()) closing->wait_until(std::chrono::steady_clock::now() + std::chrono::seconds(1), {});
}

/// For when a thread hangs in this process. The system may not get rid of it either, so the program starts
/// anew beside this one.
void start_beside() {
  const auto program = platform::program_file();
  const Result<> launched = program.ok() ? platform::launch(*program, {}) : program.error();
  if (!launched.ok()) tell_not_restarted(launched.error());
}

/// Ends the process though a thread hangs in it. What belongs to one process is given back.
void leave(const shell::App& app, platform::SingleInstance* instance, int code) {
  give_back_store(app);
  if (instance != nullptr) instance->give_back();
  if (app.is_restarting()) start_beside();
  std::quick_exit(code);
}

/// Returns the exit code, or nothing when the program wants to be started anew.
std::optional<int> run_application(shell::Context context, Parts& parts) {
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
  const int code = app.run([&](int code) { leave(app, instance.ok() ? instance->get() : nullptr, code); });
  return app.is_restarting() ? std::nullopt : std::optional(code);
}

}  // namespace

int run(Parts parts) {
  platform::give_back_large_blocks();
  const auto& arguments = platform::arguments();
  if (update_service::run_if_asked(arguments)) return 0;
  if (const auto status = protection_service::run_if_asked(arguments, *parts.reach_service({})))
    return *status;

  const std::optional<int> code = run_application(build_context(std::move(parts.pages)), parts);
  if (unstoppable::any_left()) {  // static values must outlive those threads
    std::fflush(nullptr);
    if (!code) start_beside();
    std::quick_exit(code.value_or(0));
  }
  if (code) return *code;
  tell_not_restarted(platform::relaunch().error());
  return 1;
}

}  // namespace app
