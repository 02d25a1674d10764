#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection_service/link.h"
#include "shell/app.h"
#include "state/app_state.h"

/// Scans are started and steered here, whoever wants one: a page, the schedule, a company's console. There is
/// one at a time.
namespace scans {

/// Starts a scan on a thread of its own. `paths` are what a "custom" scan and a "recheck" look at; a "quick"
/// one may have them too. Fails while another scan is running or paused; after a failure nothing runs. One
/// that only waits for the cloud service's last answers is completed first, which takes a moment.
Result<> launch_scan(shell::App& app, std::string scan_type,
                     std::optional<std::vector<std::string>> paths = {});
/// The same for one that nobody asked for just now.
Result<> launch_scheduled_scan(shell::App& app, std::string scan_type);
/// Whether a launch failed only because of another scan, and may succeed later.
bool was_busy(const AppError& failure);

/// Whether the next request about a scan goes to the protection service. A scan that began here while the
/// service was away goes on here.
bool service_scans(state::AppState& state, protection_service::ServiceLink& link);

/// The current or last scan, as the pages see it.
Result<types::ScanProgress> scan_progress(state::AppState& state);
/// The same wherever it is; may wait for the service.
Result<types::ScanProgress> scan_progress(state::AppState& state, protection_service::ServiceLink& link);

/// Where the request doesn't fit, these change nothing and succeed. A cancelled scan writes nothing more, so
/// a new one may start at once. One that only waits for the cloud service's last answers can't be paused, and
/// instead of being cancelled it completes with what is known by then.
Result<> pause(state::AppState& state);
Result<> resume(state::AppState& state);
Result<> cancel(state::AppState& state);

}  // namespace scans
