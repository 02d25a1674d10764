#include "scans/schedule_commands.h"

#include "protection_service/link.h"
#include "scans/schedule/scan_schedule.h"

namespace scans {

using protection_service::ServiceLink;
using schedule::ScanSchedule;
using schedule::ScheduleConfig;
using schedule::ScheduleView;

void add_scan_schedule_commands(shell::Commands& commands) {
  commands.add("get_scan_schedule",
               [](Service<ScanSchedule> schedule, Service<ServiceLink> link) -> Result<ScheduleView> {
                 if (link->delegated()) return link->call<ScheduleView>({"schedule_get"});
                 return schedule->view();
               });
  commands.add("set_scan_schedule",
               [](Service<ScanSchedule> schedule, Service<ServiceLink> link,
                  Arg<"config", ScheduleConfig> config) -> Result<> {
                 if (link->delegated()) {
                   return link->call({"schedule_set", {{"config", record::to_json(*config)}}});
                 }
                 return schedule->save(*config);
               });
}

}  // namespace scans
