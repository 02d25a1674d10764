#pragma once

#include <functional>
#include <stop_token>
#include <string>

#include "base/clock.h"
#include "protection_service/link.h"
#include "scans/schedule/scan_schedule.h"
#include "state/app_state.h"

namespace schedule {

/// What the scheduler works with. All of it outlives the loop.
struct SchedulerServices {
  ScanSchedule& schedule;
  state::AppState& state;
  protection_service::ServiceLink& link;
  /// Starts a scan like one that a page asks for, and does not wait for it. Fails when none was started.
  std::function<Result<>(const std::string& scan_type)> start_scan;
  const Clock& clock = system_clock();
};

/// Looks once a minute whether a run is owed, and has it made. A run that can't begin now, because of another
/// scan or of gaming mode, stays owed. Ends soon after `stop` is requested; a scan that this cuts off stays
/// owed too.
void follow_schedule(const SchedulerServices& services, const std::stop_token& stop);

}  // namespace schedule
