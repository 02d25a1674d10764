/*
 * Asks the user before quitting, with a text that depends on what will stop. The request takes the
 * single turn and moves to a task, because finding out how things stand may wait; the desktop then
 * shows the question, and its answer either ends the program or lets it go on. The turn travels
 * through the task into the answer's callback, which keeps a second question out meanwhile.
 */
#include "app/quit.h"

#include "base/logging.h"
#include "base/turns.h"
#include "fleet/status.h"

namespace quit {

namespace {

/// One lasts from the press until the answer: the protection service may take its time before the question
/// shows, and people press again.
Turns questions;

// The database may not be there yet; the question then uses the dark theme instead of the stored
// one.
void ask(shell::App& app, const std::function<void()>& hide, const std::shared_ptr<void>& turn) {
  const auto store = app.find<db::Database>();
  const char* way_back = " If it keeps running, open Quelvane again to bring its window back.";
  shell::Question question{.title = "Quit Quelvane?",
                           .message = what_stops(where_it_stands(app)) + (hide ? way_back : ""),
                           .confirm = "Quit",
                           .refuse = "Keep running",
                           .theme = store == nullptr ? "dark" : store->setting_or("theme", "dark")};
  // The callback never uses the turn, but must capture it: holding it is what keeps the turn taken
  // until the callback is destroyed.
  app.desktop().ask(std::move(question), [&app, hide, turn](bool confirmed) {
    if (!confirmed && hide) hide();
    if (!confirmed) return;
    logging::info("Quit from the tray, after being told what stops");
    app.exit(0);
  });
}

}  // namespace

void ask_then_quit(shell::App& app, std::function<void()> hide) {
  const auto turn = questions.take_if_free();
  if (turn == nullptr) return;
  // Refused only when the program is ending anyway.
  app.tasks().run([&app, hide = std::move(hide), turn] { ask(app, hide, turn); }).ignore();
}

Standing where_it_stands(shell::App& app) {
  const auto store = app.find<db::Database>();
  const auto link = app.find<protection_service::ServiceLink>();
  // Before both parts exist nothing is known, so both answers are false and the text says that all
  // protection stops.
  if (store == nullptr || link == nullptr) return {};
  // A status that can't be read counts as no company, which leaves the console out of the text.
  const auto company = fleet::current_status(*store, *link);
  return {.service_carries_the_work = link->delegated(),
          .company_watches = company.ok() && company->enrolled && !company->own};
}

std::string what_stops(Standing standing) {
  std::string text =
      standing.service_carries_the_work
          ? "Ransomware Alert and Webcam Alert stop until Quelvane is opened again. Real-time protection, "
            "USB Guard and Process Monitor keep running in the background."
          : "Quelvane's protection stops until it is opened again, real-time protection included.";
  if (standing.company_watches) {
    // The sentence depends on both answers: only when the service goes on does the text speak of a
    // Critical state, otherwise of silence.
    text += standing.service_carries_the_work
                ? " Your company's console will show this computer as Critical until then."
                : " Your company's console will not hear from this computer until then.";
  }
  return text;
}

}  // namespace quit
