/*
 * Connects desktop events to what the program does, and carries out the first steps of its start.
 * The shell receives one table of handlers; its set-up entry prepares logging, problem reports,
 * services and tray, and the others react to page loads, closing, later launches, the tray and
 * notifications. Bringing the window forward and quitting are left to shared helpers, so each
 * event leads to the same behaviour.
 */
#include "app/set_up.h"

#include <cmath>
#include <cstdlib>

#include "app/log_file.h"
#include "app/login_start.h"
#include "app/page_visibility.h"
#include "app/quit.h"
#include "app/start_everything.h"
#include "app/startup.h"
#include "base/logging.h"
#include "base/panic.h"
#include "base/tell_terminal.h"
#include "error_report/error_report.h"
#include "platform/arguments.h"
#include "platform/folders.h"
#include "shell/notify.h"
#include "shell/tray_pictures.h"

namespace app {

namespace {

/// The program's own errors and warnings, and the errors of everything else.
bool is_logged(logging::Level level, std::string_view target) {
  // This is a prefix match: a warning from "app_lib::db" passes, while the same warning from
  // another target is dropped.
  return level == logging::Level::Error || target.starts_with("app_lib");
}

void start_logging(const std::string& identifier) {
  // TRY returns from the function around it, and start_logging returns nothing; the lambda gives
  // the error a place to go.
  const auto open = [&]() -> Result<std::shared_ptr<LogFile>> {
    return LogFile::open(TRY(platform::log_folder(identifier)));
  };
  const auto log = open();
  if (!log.ok()) {
    tell_terminal("The log could not be opened: {}", log.error().message);
    return;
  }
  // For whoever works on the program.
  const bool all = std::getenv("QUELVANE_LOG_ALL") != nullptr;
  // The first output holds its own copy of the shared pointer, so the log file lives as long as
  // that output does.
  logging::configure(
      {.most_verbose = all ? logging::Level::Trace : logging::Level::Warn,
       .filter = is_logged,
       .outputs = {[log = *log](const auto& record) { log->write(record); }, error_report::from_log}});
}

void start_problem_reports(shell::App& app) {
  // Without this thread, whoever reports a problem writes the file itself.
  app.tasks().start("problem-file", error_report::save_in_background).ignore();
  // Without a data folder the reports are not initialised, but the panic hook below is still
  // added.
  if (const auto folder = platform::data_folder(app.context().identifier); folder.ok())
    error_report::init(*folder);
  add_panic_hook(error_report::on_panic);
}

Result<> set_up_tray(shell::Desktop& desktop) {
  // The picture is 16 pixels at scale 1, so a scale of 1.5 gives 24. An unknown scale counts as 1.
  const auto size = static_cast<int>(std::lround(desktop.scale_factor().value_or(1) * 16));
  const Result<> picture = desktop.set_tray_picture(tray_picture(size));
  // A missing picture is only logged, whereas a menu that can't be set makes the whole set-up
  // report failure.
  if (!picture.ok()) logging::warn("Could not set the tray's picture: {}", picture.error().message);
  return desktop.set_tray_menu({{"show", "Open Quelvane"}, {"quit", "Quit"}});
}

void on_page_load(shell::App& app, shell::PageLoad load) {
  // Asks about this process's own arguments, so a start at login leaves the window hidden when its
  // page has loaded.
  if (load == shell::PageLoad::Finished && !login_start::started_at_login()) startup::show(app);
}

/// Closing hides the window, and the tray icon stays to bring it back or to quit. Where the desktop shows no
/// tray icons, nothing else could end the program, so closing asks whether it shall.
void on_window_event(shell::App& app, shell::WindowEvent event) {
  if (event != shell::WindowEvent::CloseRequested) return;
  const auto hide = [&app] { app.desktop().request(shell::WindowRequest::Hide); };
  if (app.desktop().has_tray()) return hide();
  quit::ask_then_quit(app, hide);
}

void open_page(shell::App& app, const std::string& page) {
  // Comes before the event, so the page is already remembered when a listener reacts.
  notify::remember_page(app, page);
  app.desktop().emit("app://open-page", page);
}

void on_second_launch(shell::App& app, const std::vector<std::string>& arguments) {
  // A start at login never disturbs the running application.
  if (login_start::started_at_login(arguments)) return;
  if (const auto page = notify::page_from_args(app.context().identifier, arguments)) open_page(app, *page);
  page_visibility::show(app);
}

void on_menu(shell::App& app, const std::string& item) {
  // These ids must match the ones given to the tray menu; any other id does nothing.
  if (item == "show") page_visibility::show(app);
  if (item == "quit") quit::ask_then_quit(app);
}

void on_tray_click(shell::App& app, shell::MouseButton button) {
  if (button == shell::MouseButton::Left) page_visibility::show(app);
}

void on_notification_click(shell::App& app, const std::string& page) {
  // A notification may name no page; the window still comes forward.
  if (!page.empty()) open_page(app, page);
  page_visibility::show(app);
}

}  // namespace

Result<> set_up(shell::App& app) {
  const std::string& identifier = app.context().identifier;
  // Remembered first, so the page named at launch is in place before the services begin to start.
  if (auto page = notify::page_from_args(identifier, platform::arguments()))
    notify::remember_page(app, *page);
  // Comes before the remaining steps, so that their warnings already reach the log.
  start_logging(identifier);
  start_problem_reports(app);
  startup::begin(app, start_everything);
  return set_up_tray(app.desktop());
}

shell::Handlers handlers() {
  return {.page_load = on_page_load,
          .set_up = set_up,
          .window_event = on_window_event,
          .second_launch = on_second_launch,
          .menu = on_menu,
          .tray_click = on_tray_click,
          .notification_click = on_notification_click};
}

}  // namespace app
