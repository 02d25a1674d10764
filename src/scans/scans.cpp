/*
 * Runs one scan at a time in this process, with state.scan as the single place for it. A launch
 * fills in a fresh ScanState, claim() puts it into the place, and a task then runs the engine and
 * gives the place back at its end. The stop source `run` is the identity of a launch: cleaning up
 * compares it, so that it can't hit a later scan. Pausing, resuming and cancelling change the same
 * state under the same lock. The functions that take a link choose between this state and the
 * service's.
 */
#include "scans/scans.h"

#include "base/clock.h"
#include "base/logging.h"
#include "scans/services.h"

namespace scans {

namespace {

using namespace std::chrono_literals;
using state::ScanState;
using state::ScanStatus;

// was_busy() recognises a refused launch by this very text, so it has to get from claim() to the
// caller unaltered.
constexpr std::string_view kBusy = "A scan is already running. Wait for it to finish, or stop it first.";

/// Takes the one place for a scan.
Result<> claim(state::AppState& state, ScanState wanted, const std::stop_token& ending) {
  constexpr auto kLongestCompletion = 30s;
  for (auto waited = 0ms;; waited += 10ms) {
    {
      auto scan = state.scan.lock();
      if (!scan.ok()) return error::scan(scan.error().message);
      // Looking and taking happen under one lock, so of two launches at the same moment only one
      // gets the place.
      if (!(*scan)->is_under_way()) {
        **scan = std::move(wanted);
        return {};
      }
      // A running or paused scan refuses the newcomer at once. One that is completing is told to
      // end and is looked at again after 10 ms, with the lock released in between so that it can
      // finish. The wait is counted in steps: the limit of 30 s is passed in the round where
      // `waited` is 30010 ms.
      if (!(*scan)->is_completing() || waited > kLongestCompletion) return error::scan(std::string(kBusy));
      (*scan)->end();
    }
    if (!system_clock().wait(ending, 10ms)) return error::scan("The app is ending.");
  }
}

/// Gives the place back, unless the scan ended as it should.
void release(state::AppState& state, const std::stop_source& run) {
  const auto scan = state.scan.lock_anyway();
  // Copies of a stop source compare equal and those of another launch don't, so a late release
  // leaves a newer scan alone. A status that already tells the end is kept.
  if (scan->run == run && scan->is_under_way()) scan->status = ScanStatus::Idle;
}

/// Ends this run and no later one.
void end(state::AppState& state, const std::stop_source& run) {
  const auto scan = state.scan.lock_anyway();
  if (scan->run == run) scan->end();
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
  // Logged after the lock is gone. An empty text means that there is nothing to tell.
  if (!done.empty()) logging::info("{}", done);
  return {};
}

Result<> launch(shell::App& app, engine::ScanRequest request, ScanState begun) {
  std::optional<Services> services = Services::from_app(app);
  if (!services) return error::scan("The app is still starting.");
  // Kept apart because the services move into the task, while release() below still needs the
  // state if the start fails.
  const auto state = services->state;
  const std::stop_source run;
  begun.run = run;
  begun.status = ScanStatus::Scanning;
  begun.scan_type = request.scan_type;
  // The place is taken before the task exists, so a refused launch starts no thread and the pages
  // see an accepted one at once.
  TRY(claim(*state, std::move(begun), app.tasks().stopping()));
  logging::info("Started {} scan", request.scan_type);
  const Result<> started =
      app.tasks().start("", [with = std::move(*services), request = std::move(request), run](auto ending) {
        struct Release {
          state::AppState& state;
          const std::stop_source& run;
          ~Release() { release(state, run); }  // also after an exception
        } const at_the_end{*with.state, run};
        // The engine listens to `run` alone, so the end of the app is passed on to it here. If the
        // app is already ending, the callback runs at once, before the scan starts. Declared after
        // at_the_end, it is gone before the place is given back.
        const std::stop_callback with_the_program(ending, [&] { end(*with.state, run); });
        // Borrowed from `with`, which lasts as long as this task; `owner` carries a copy of the
        // services for whoever needs them longer.
        const engine::ScanServices borrowed = {.state = *with.state,
                                               .store = *with.store,
                                               .cache = *with.cache,
                                               .rules = *with.rules,
                                               .classifier = *with.classifier,
                                               .cloud = with.cloud,
                                               .quarantine = with.quarantine,
                                               .owner = std::make_shared<Services>(with)};
        engine::run_scan(request, borrowed, run.get_token());
      });
  // Without a running task there is no Release to give the place back, so it is done here.
  if (!started.ok()) {
    release(*state, run);
    return error::scan(started.error().display());
  }
  return {};
}

}  // namespace

Result<> launch_scan(shell::App& app, std::string scan_type, std::optional<std::vector<std::string>> paths) {
  return launch(app, {std::move(scan_type), std::move(paths)}, {.current_file = "Initializing scan..."});
}

Result<> launch_scheduled_scan(shell::App& app, std::string scan_type) {
  const auto state = app.find<state::AppState>();
  // Read before launch(), which replaces the whole state: that is how the last duration is carried
  // over. It is 0 when there is no state yet.
  const uint64_t last_duration = state ? state->scan.lock_anyway()->duration : 0;
  return launch(app, {std::move(scan_type)},
                {.duration = last_duration, .current_file = "Scheduled scan starting..."});
}

bool was_busy(const AppError& failure) { return failure.message == kBusy; }

Result<types::ScanProgress> scan_progress(state::AppState& state) {
  auto held = state.scan.lock();
  if (!held.ok()) return error::scan(held.error().message);
  const ScanState& scan = **held;
  // The lock is held until the copy is complete, so the counts and lists belong to the same
  // moment.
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
                               .skipped_folders = scan.skipped_folders,
                               .cloud_left = scan.cloud_left};
  for (const auto& [id, found] : scan.reviewable_ids) progress.reviewable_ids.push_back(id);
  return progress;
}

bool service_scans(state::AppState& state, protection_service::ServiceLink& link) {
  // The answer holds for the moment of asking, as the lock is gone on return.
  return link.delegated() && !state.scan.lock_anyway()->is_under_way();
}

Result<types::ScanProgress> scan_progress(state::AppState& state, protection_service::ServiceLink& link) {
  if (service_scans(state, link)) {
    // A failed call is returned as it is, and not covered up with an older result from here.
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
  return steer(state, [](ScanState& scan) {
    return scan.pause() ? fmt::format("Scan paused at {:.1f}%", scan.progress) : "";
  });
}

Result<> resume(state::AppState& state) {
  return steer(state, [](ScanState& scan) { return scan.resume() ? "Scan resumed" : ""; });
}

Result<> cancel(state::AppState& state) {
  return steer(state, [](ScanState& scan) {
    // end() itself decides whether the scan is cancelled or completes, so only the status
    // afterwards tells what to log.
    scan.end();
    return scan.status == ScanStatus::Cancelled ? "Scan cancelled" : "";
  });
}

}  // namespace scans
