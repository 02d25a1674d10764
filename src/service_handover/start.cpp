/*
 * Builds one shared Handover from the app's engines, service and scan schedule and has
 * start_following call its go_on; when the link is not wanted, it does nothing and still succeeds.
 */
#include "service_handover/start.h"

#include "service_handover/following.h"
#include "service_handover/handover.h"
#include "updates/start.h"

namespace service_handover {

Result<> follow_protection_service(shell::App& app) {
  const protection::Engines engines = TRY(protection::Engines::from_app(app));
  if (!engines.link->is_wanted()) return {};
  const auto service = app.find<protection_service::Ipc>();
  const auto handover =
      std::make_shared<Handover>(Choices(engines, service, [&app] { return updates::choice(app); }),
                                 app.find<schedule::ScanSchedule>(), engines, service);
  // The callback copies the shared pointer, which keeps the Handover alive after this function
  // returns.
  start_following(
      engines, [=, &tasks = app.tasks()] { Handover::go_on(handover, tasks); }, app.tasks());
  return {};
}

}  // namespace service_handover
