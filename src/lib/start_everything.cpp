/*
 * Builds the program's services in a fixed order and places them in the app, where later steps
 * find them by their type. The first step that returns an error ends the start, and those after it
 * don't run. Steps that only recall a setting go on with a default when it is missing. AppState
 * and Ipc are looked for here but placed by none of the steps before, so they must be in the app
 * already when start_everything() is called.
 */
#include "lib/start_everything.h"

#include "api/client.h"
#include "base/locked.h"
#include "base/logging.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "error_report/sender.h"
#include "integrity.h"
#include "login_start.h"
#include "monitors/file_watcher.h"
#include "monitors/process_monitor.h"
#include "monitors/ransomware_shield.h"
#include "monitors/usb_guard.h"
#include "monitors/webcam_guard.h"
#include "password_vault/vault.h"
#include "platform/folders.h"
#include "protection/engines.h"
#include "protection_service/link.h"
#include "quarantine/quarantine.h"
#include "scans/scans.h"
#include "schedule/scheduler.h"
#include "sign_in/browser_sign_in.h"
#include "state.h"
#include "threat_database.h"
#include "version.h"

namespace lib {

namespace {

/// The error that stops the start: what could not be done, then why.
AppError stop(std::string_view what, std::string_view why) {
  // "Failed to init database" and "disk full" become "Failed to init database: disk full".
  return error::config(std::string(what) + ": " + std::string(why));
}

// Must come first: the quarantine, the sign-in, the recalled settings and the hash cache all work
// on this store.
Result<> open_store(shell::App& app) {
  const auto folder = platform::data_folder(app.context().identifier);
  if (!folder.ok()) return stop("Failed to get app data dir", folder.error().message);
  auto store = db::Database::open(*folder);
  if (!store.ok()) return stop("Failed to init database", store.error().display());
  app.place(std::move(store).value());
  return {};
}

Result<> open_quarantine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  auto vault = std::make_shared<engine::QuarantineVault>(folder);
  // The vault is placed only once this has succeeded, so no later step finds it with interrupted
  // work unsettled.
  TRY(app.tasks().run(TRY(quarantine::settle_interrupted(app.find<db::Database>(), vault))));
  app.place(std::move(vault));
  return {};
}

Result<> start_cloud_client(shell::App& app) {
  auto client = api::ApiClient::make(app.tasks().stopping());
  if (!client.ok()) return stop("Failed to init API client", client.error().message);
  app.place(std::move(client).value());
  return {};
}

Result<> recall_sign_in(shell::App& app) {
  auto session = std::make_shared<sign_in::Session>(app.find<api::ApiClient>(), app.find<db::Database>());
  // Called before the session is placed, so that no later step finds one that was not yet asked to
  // resume.
  session->resume();
  app.place(std::move(session));
  app.place(std::make_shared<sign_in::PendingSignIn>());
  return {};
}

Result<> send_problem_reports(shell::App& app) {
  // The client is found now and kept by the task, which then needs nothing more from the app.
  return app.tasks().start("problem-sender", [client = app.find<api::ApiClient>()](std::stop_token stop) {
    error_report::send_waiting(*client, system_clock(), std::move(stop));
  });
}

Result<> recall_statistics(shell::App& app) {
  const auto stats = app.find<db::Database>()->get_app_stats();
  auto held = app.find<state::AppState>()->stats.lock();
  // When either the store or the lock fails, the statistics stay as AppState holds them, and the
  // start goes on.
  if (stats.ok() && held.ok()) **held = *stats;
  return {};
}

Result<> recall_module_switches(shell::App& app) {
  const auto store = app.find<db::Database>();
  auto held = app.find<state::AppState>()->protection.lock();
  if (!held.ok()) return {};
  state::ProtectionState& protection = **held;
  for (state::ModuleState& module : protection.modules) {
    // Only the text "false" switches a module off. A missing setting leaves it on, and so does
    // "true" or "0". A module with the id "usb" reads "module.usb.enabled".
    module.enabled = store->setting_or("module." + module.id + ".enabled", "") != "false";
  }
  return {};
}

Result<> recall_gaming_mode(shell::App& app) {
  const std::string stored = app.find<db::Database>()->setting_or("gaming_mode", "");
  // The other way round than the modules: only "true" turns it on, so a missing setting means off.
  app.find<state::AppState>()->gaming_mode = stored == "true";
  return {};
}

Result<> open_file_hash_cache(shell::App& app) {
  const auto store = app.find<db::Database>();
  auto cache = engine::FileHashCache::open(*store);
  if (!cache.ok()) return stop("Failed to init file hash cache", cache.error().display());
  // Has to stand before the next line, which moves the cache out of the result.
  engine::keep_pruned(app.tasks(), *cache, store);
  app.place(std::move(cache).value());
  return {};
}

/// Neither rules nor a model that can't be read stop the start.
Result<> build_scan_engine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  app.place(std::make_shared<engine::YaraEngine>(folder / "yara_rules"));
  app.place(std::make_shared<engine::AiEngine>(folder / "models"));
  return {};
}

Result<> link_protection_service(shell::App& app) {
  using namespace protection_service;
  // The service is wanted unless the setting says "false", so also on a new computer with no such
  // setting.
  const bool wanted = app.find<db::Database>()->setting_or("protection.service", "") != "false";
  auto link = std::make_shared<ServiceLink>(app.find<Ipc>(), wanted);
  // Refreshed before it is placed, so that the scan schedule and the protection don't find a link
  // that was never refreshed.
  link->refresh();
  app.place(std::move(link));
  return {};
}

/// All of them stopped. The program's own folders are left out of what they watch: each note that it writes
/// of an event would be the next event.
Result<> place_monitors(shell::App& app) {
  const auto data = TRY(platform::data_folder(app.context().identifier));
  const auto logs = TRY(platform::log_folder(app.context().identifier));
  // One source of events for both the file watcher and the ransomware shield, so the same two
  // folders are left out for each.
  const auto events = platform::FileEvents::make(app.tasks(), {data, logs});
  const auto place = [&]<class Monitor>(Monitor monitor) {
    // Each monitor is placed inside a Locked, and that is the type to look for:
    // Locked<monitors::UsbGuard>, not the bare UsbGuard.
    app.place(std::make_shared<Locked<Monitor>>(std::move(monitor)));
  };
  place(monitors::FileWatcher(app.tasks(), events));
  place(monitors::RansomwareShield(app.tasks(), events));
  place(monitors::UsbGuard(app.tasks()));
  place(monitors::WebcamGuard(app.tasks()));
  place(monitors::ProcessMonitor(app.tasks()));
  return {};
}

Result<> open_password_vault(shell::App& app) {
  auto vault = password_vault::PasswordVault::open(TRY(platform::data_folder(app.context().identifier)));
  if (!vault.ok()) return stop("Failed to init password vault", vault.error().display());
  app.place(std::make_shared<Locked<password_vault::PasswordVault>>(std::move(vault).value()));
  return {};
}

/// The program's files are fingerprinted once for each version. That this fails does not stop the start.
Result<> fingerprint_own_files(shell::App& app) {
  constexpr std::string_view kBuiltBy = "integrity_baseline_version";
  const auto store = app.find<db::Database>();
  integrity::SelfProtection own(TRY(platform::data_folder(app.context().identifier)));
  own.monitor_own_install();
  // With a baseline built by 1.0, a start of 1.1 builds a new one, and the next start of 1.1 keeps
  // it. A file that changes within one version therefore doesn't slip into a new baseline at the
  // next start.
  if (!own.has_baseline() || store->setting_or(kBuiltBy, "") != kVersion) {
    const Result<> built = own.build_baseline();
    // The version is noted only after a baseline was built, so a failed build is tried again at
    // the next start.
    if (built.ok()) store->set_setting(kBuiltBy, kVersion).ignore();  // then it is built again next time
    else logging::warn("Integrity baseline not built: {}", built.error().message);
  }
  app.place(std::make_shared<Locked<integrity::SelfProtection>>(std::move(own)));
  return {};
}

Result<> follow_scan_schedule(shell::App& app) {
  auto schedule = std::make_shared<schedule::ScanSchedule>(app.find<db::Database>());
  app.place(schedule);
  // The task shares the schedule with the app but holds the app itself by reference, so the app
  // must outlive it.
  return app.tasks().start("", [&app, schedule](const std::stop_token& stop) {
    const auto state = app.find<state::AppState>();
    const auto link = app.find<protection_service::ServiceLink>();
    schedule::follow_schedule(
        {.schedule = *schedule,
         .state = *state,
         .link = *link,
         .start_scan = [&](const std::string& type) { return scans::launch_scan(app, type); }},
        stop);
  });
}

/// The last step: protection uses everything before it.
Result<> start_protection(shell::App& app) {
  TRY(protection::Engines::from_app(app)).follow_switches();
  return {};
}

Result<> start_at_login(shell::App& app) {
  // Nothing that comes of this is passed on, so the step can't stop the start.
  login_start::enable_once(app, *app.find<db::Database>());
  return {};
}

}  // namespace

// The order follows what the steps look for: the cloud client stands before the sign-in and the
// problem reports, and the link to the service before the scan schedule.
Result<> start_everything(shell::App& app) {
  // Each step stands on those before it. A new service puts its step at its place.
  for (const auto step : {open_store, open_quarantine, start_cloud_client, recall_sign_in,
                          send_problem_reports, recall_statistics, recall_module_switches, recall_gaming_mode,
                          open_file_hash_cache, build_scan_engine, place_monitors, link_protection_service,
                          open_password_vault, fingerprint_own_files, follow_scan_schedule,
                          threat_database::start, start_at_login, start_protection}) {
    // Leaves at the first error. What earlier steps have placed or started is not undone here.
    TRY(step(app));
  }
  return {};
}

}  // namespace lib
