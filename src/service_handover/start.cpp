#include "service_handover/start.h"

#include "base/logging.h"
#include "service_handover/following.h"
#include "service_handover/handover.h"

namespace service_handover {

Result<> follow_protection_service(shell::App& app) {
  const protection::Engines engines = TRY(protection::Engines::from_app(app));
  if (!engines.link->is_wanted()) return {};
  const auto service = app.find<protection_service::Ipc>();
  const auto handover =
      std::make_shared<Handover>(Choices(engines, service, [] { return std::optional<UpdateChoice>(); }),
                                 app.find<schedule::ScanSchedule>(), engines, service);
  const Result<> started = app.tasks().start("", [=, &tasks = app.tasks()](const std::stop_token& stop) {
    follow_service(
        engines, [&] { Handover::go_on(handover, tasks); }, system_clock(), stop);
  });
  if (started.ok()) return {};
  // With a status that nobody renews, our monitors could rest for ever.
  logging::error("The protection service is not used, as nobody could follow it: {}",
                 started.error().message);
  engines.link->switch_off();
  engines.follow_service();
  return {};
}

}  // namespace service_handover
