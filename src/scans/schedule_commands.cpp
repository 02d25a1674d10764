/*
 * Registers the two commands that read and write the scan schedule. Both ask on each call who
 * makes the scans, and then use either the local schedule or the service's over the link. So a
 * page sees and changes the schedule that is in force, even after the work changed hands.
 */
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
               [](Shared<ScanSchedule> schedule, Shared<ServiceLink> link) -> Result<ScheduleView> {
                 if (schedule->runs_here(*link)) return schedule->view();
                 return link->call<ScheduleView>({"schedule_get"});
               });
  commands.add("set_scan_schedule",
               [](Shared<ScanSchedule> schedule, Shared<ServiceLink> link,
                  Arg<"config", ScheduleConfig> config) -> Result<> {
                 if (schedule->runs_here(*link)) return schedule->save(*config);
                 return link->call({"schedule_set", {{"config", record::to_json(*config)}}});
               });
}

}  // namespace scans
