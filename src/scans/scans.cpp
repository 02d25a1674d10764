#include "scans/scans.h"

#include "api/threat.h"
#include "base/logging.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/scan_run.h"
#include "engine/yara.h"
#include "quarantine/quarantine.h"

namespace scans {

namespace {

using state::ScanState;
using state::ScanStatus;

/// What a scan works with, kept alive for it.
struct Parts {
  std::shared_ptr<state::AppState> state;
  std::shared_ptr<db::Database> store;
  std::shared_ptr<engine::QuarantineVault> vault;
  std::shared_ptr<engine::FileHashCache> cache;
  std::shared_ptr<engine::YaraEngine> rules;
  std::shared_ptr<engine::AiEngine> classifier;
  std::shared_ptr<api::ApiClient> cloud;

  static Result<Parts> of(shell::App& app) {
    Parts parts{app.find<state::AppState>(),         app.find<db::Database>(),
                app.find<engine::QuarantineVault>(), app.find<engine::FileHashCache>(),
                app.find<engine::YaraEngine>(),      app.find<engine::AiEngine>(),
                app.find<api::ApiClient>()};
    const bool has_all = parts.state && parts.store && parts.vault && parts.cache && parts.rules &&
                         parts.classifier && parts.cloud;
    if (!has_all) return error::scan("The app is still starting.");
    return parts;
  }

  engine::ScanServices services() const {
    return {.state = *state,
            .store = *store,
            .cache = *cache,
            .rules = *rules,
            .classifier = *classifier,
            .cloud =
                [this](const auto& digests, std::stop_token stop) {
                  return api::lookup_blocking(*cloud, digests, std::move(stop));
                },
            .quarantine =
                [this](const engine::Detection& found, std::string_view source) {
                  return quarantine::quarantine_threat(found, source, *store, *vault);
                }};
  }
};

bool is_under_way(const ScanState& scan) {
  return scan.status == ScanStatus::Scanning || scan.status == ScanStatus::Paused;
}

/// Takes the one place for a scan.
Result<> claim(state::AppState& state, const std::string& scan_type, const std::stop_source& run) {
  auto scan = state.scan.lock();
  if (!scan.ok()) return error::scan(scan.error().message);
  if (is_under_way(**scan)) {
    return error::scan("A scan is already running. Wait for it to finish, or stop it first.");
  }
  **scan = {.run = run,
            .status = ScanStatus::Scanning,
            .scan_type = scan_type,
            .current_file = "Initializing scan..."};
  return {};
}

/// Gives the place back, unless the scan ended as it should.
void release(state::AppState& state, const std::stop_source& run) {
  const auto scan = state.scan.lock_anyway();
  if (scan->run == run && is_under_way(*scan)) scan->status = ScanStatus::Idle;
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
  Parts parts = TRY(Parts::of(app));
  const auto state = parts.state;
  std::stop_source run;
  TRY(claim(*state, scan_type, run));
  engine::ScanRequest request{scan_type, std::move(paths)};
  const Result<> started =
      app.tasks().start("", [parts = std::move(parts), request = std::move(request), run](auto ending) {
        struct Release {
          state::AppState& state;
          const std::stop_source& run;
          ~Release() { release(state, run); }  // also after an exception
        } const at_the_end{*parts.state, run};
        const std::stop_callback with_the_program(ending, [run]() mutable { run.request_stop(); });
        engine::run_scan(request, parts.services(), run.get_token());
      });
  if (!started.ok()) {
    release(*state, run);
    return error::scan(started.error().display());
  }
  logging::info("Started {} scan", scan_type);
  return {};
}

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
