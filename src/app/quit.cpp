#include "app/quit.h"

#include <atomic>

#include "base/logging.h"
#include "db/database.h"
#include "fleet/membership.h"
#include "protection_service/link.h"

namespace quit {

namespace {

std::atomic<bool> asking = false;

void ask(shell::App& app, const std::function<void()>& refused) {
  const auto store = app.find<db::Database>();
  shell::Question question{.title = "Quit Quelvane?",
                           .message = what_stops(where_it_stands(app)),
                           .confirm = "Quit",
                           .refuse = "Keep running",
                           .theme = store == nullptr ? "dark" : store->setting_or("theme", "dark")};
  if (asking.exchange(true)) return;
  app.desktop().ask(std::move(question), [&app, refused](bool confirmed) {
    asking = false;
    if (!confirmed) return refused();
    logging::info("Quit from the tray, after being told what stops");
    app.exit(0);
  });
}

}  // namespace

void ask_then_quit(shell::App& app, std::function<void()> refused) {
  // Refused only when the program is ending anyway.
  app.tasks().run([&app, refused = std::move(refused)] { ask(app, refused); }).ignore();
}

Standing where_it_stands(shell::App& app) {
  const auto link = app.find<protection_service::ServiceLink>();
  if (link != nullptr && link->delegated()) {
    const Result<Json> status = link->call<Json>({"fleet_status"});
    const auto says = [&](const char* key) {
      const Json* value = status.ok() ? status->find(key) : nullptr;
      return value != nullptr && *value == Json(true);
    };
    return {.service_carries_the_work = true, .company_watches = says("enrolled") && !says("own")};
  }
  const auto store = app.find<db::Database>();
  return {.service_carries_the_work = false,
          .company_watches = store != nullptr && fleet::company_watches(*store)};
}

std::string what_stops(Standing standing) {
  std::string text =
      standing.service_carries_the_work
          ? "Ransomware Alert and Webcam Alert stop until Quelvane is opened again. Real-time protection, "
            "USB Guard and Process Monitor keep running in the background."
          : "Quelvane's protection stops until it is opened again, real-time protection included.";
  if (standing.company_watches) {
    text += standing.service_carries_the_work
                ? " Your company's console will show this computer as Critical until then."
                : " Your company's console will not hear from this computer until then.";
  }
  return text;
}

}  // namespace quit
