#include "scans/scans.h"

#include "base/logging.h"
#include "scans/services.h"

namespace scans {

namespace {

using state::ScanState;
using state::ScanStatus;

constexpr std::string_view kBusy = "A scan is already running. Wait for it to finish, or stop it first.";

/// Takes the one place for a scan.
Result<> claim(state::AppState& state, const std::string& scan_type, const std::stop_source& run) {
  auto scan = state.scan.lock();
  if (!scan.ok()) return error::scan(scan.error().message);
  if ((*scan)->is_under_way()) return error::scan(std::string(kBusy));
  **scan = {.run = run,
            .status = ScanStatus::Scanning,
            .scan_type = scan_type,
            .current_file = "Initializing scan..."};
  return {};
}

/// Gives the place back, unless the scan ended as it should.
void release(state::AppState& state, const std::stop_source& run) {
  const auto scan = state.scan.lock_anyway();
  if (scan->run == run && scan->is_under_way()) scan->status = ScanStatus::Idle;
}

/// Looks at the scan's state and changes it in one step. `change` gives what to tell the log, if anything.
template <class Change>
Result<> steer(state::AppState& state, Change change) {
  std::string done;
  {
    auto scan = state.scan.lock();
    if (!scan.ok()) return error::scan(scan.error().message);
    done = change(**scan);
  }
  if (!done.empty()) logging::info("{}", done);
  return {};
}

}  // namespace

Result<> launch_scan(shell::App& app, std::string scan_type, std::optional<std::vector<std::string>> paths) {
  std::optional<Services> services = Services::from_app(app);
  if (!services) return error::scan("The app is still starting.");
  const auto state = services->state;
  std::stop_source run;
  TRY(claim(*state, scan_type, run));
  engine::ScanRequest request{scan_type, std::move(paths)};
  const Result<> started =
      app.tasks().start("", [with = std::move(*services), request = std::move(request), run](auto ending) {
        struct Release {
          state::AppState& state;
          const std::stop_source& run;
          ~Release() { release(state, run); }  // also after an exception
        } const at_the_end{*with.state, run};
        const std::stop_callback with_the_program(ending, [run]() mutable { run.request_stop(); });
        const engine::ScanServices borrowed = {.state = *with.state,
                                               .store = *with.store,
                                               .cache = *with.cache,
                                               .rules = *with.rules,
                                               .classifier = *with.classifier,
                                               .cloud = with.cloud,
                                               .quarantine = with.quarantine};
        engine::run_scan(request, borrowed, run.get_token());
      });
  if (!started.ok()) {
    release(*state, run);
    return error::scan(started.error().display());
  }
  logging::info("Started {} scan", scan_type);
  return {};
}

bool was_busy(const AppError& failure) { return failure.message == kBusy; }

Result<types::ScanProgress> scan_progress(state::AppState& state) {
  auto held = state.scan.lock();
  if (!held.ok()) return error::scan(held.error().message);
  const ScanState& scan = **held;
  types::ScanProgress progress{.duration = scan.duration,
                               .status = scan.status,
                               .scan_type = scan.scan_type,
                               .progress = scan.progress,
                               .files_scanned = scan.files_scanned,
                               .current_file = scan.current_file,
                               .threats_found = static_cast<uint32_t>(scan.threats.size()),
                               .threats = scan.threats,
                               .quarantined_ids = {scan.quarantined_ids.begin(), scan.quarantined_ids.end()},
                               .cloud_unchecked = scan.cloud_unchecked,
                               .not_checked = scan.not_checked,
                               .unchanged = scan.unchanged,
                               .skipped_folders = scan.skipped_folders};
  for (const auto& [id, found] : scan.reviewable_ids) progress.reviewable_ids.push_back(id);
  return progress;
}

bool service_scans(state::AppState& state, protection_service::ServiceLink& link) {
  return link.delegated() && !state.scan.lock_anyway()->is_under_way();
}

Result<types::ScanProgress> scan_progress(state::AppState& state, protection_service::ServiceLink& link) {
  if (service_scans(state, link)) {
    auto in_service = link.call<types::ScanProgress>({"scan_progress"});
    // A service that has just come had no scan yet: then the last one is ours.
    if (!in_service.ok() || in_service->status != ScanStatus::Idle) return in_service;
  }
  auto ours = scan_progress(state);
  // What was found here is decided on in the service, too, which checks it once more.
  if (ours.ok() && link.delegated()) ours->reviewable_ids.clear();
  return ours;
}

Result<> pause(state::AppState& state) {
  return steer(state, [](ScanState& scan) -> std::string {
    if (scan.status != ScanStatus::Scanning) return "";
    scan.status = ScanStatus::Paused;
    return fmt::format("Scan paused at {:.1f}%", scan.progress);
  });
}

Result<> resume(state::AppState& state) {
  return steer(state, [](ScanState& scan) {
    if (scan.status != ScanStatus::Paused) return "";
    scan.status = ScanStatus::Scanning;
    return "Scan resumed";
  });
}

Result<> cancel(state::AppState& state) {
  return steer(state, [](ScanState& scan) {
    scan.run.request_stop();
    scan.status = ScanStatus::Cancelled;
    return "Scan cancelled";
  });
}

}  // namespace scans
