/*
 * Registers the performance commands with the shell. Each is a lambda whose parameters state what
 * it needs: the app, shared objects, or arguments by name. Most hand straight over to the function
 * that does the work, while diagnose and find_backup_status first gather figures or paths from
 * several places. Commands for things that only Windows has are registered as well, and answer
 * with empty results or a sentence.
 */
#include "performance/commands.h"

#include <algorithm>

#include "cleanup/drives.h"
#include "performance/backup_status.h"
#include "performance/ending_processes.h"
#include "performance/quick_fixes.h"
#include "performance/shortcuts.h"
#include "performance/slowness.h"
#include "performance/startup_items.h"
#include "performance/system_health.h"
#include "performance/windows_updates.h"
#include "platform/folders.h"
#include "shell/app.h"

namespace performance {

namespace {

using protection_service::ServiceLink;

struct MemoryInfo {
  uint64_t total_bytes = 0;
  uint64_t used_bytes = 0;
  double usage_percent = 0;

  static constexpr auto fields = record::fields(record::field("total_bytes", &MemoryInfo::total_bytes),
                                                record::field("used_bytes", &MemoryInfo::used_bytes),
                                                record::field("usage_percent", &MemoryInfo::usage_percent));
};

MemoryInfo memory_info() {
  // The names follow the order in which platform::memory() returns its values, total first;
  // swapping them would compile and give wrong figures.
  const auto [total, used] = platform::memory();
  // For 4 GiB used of 16 this gives 25; a total of 0 gives 0 instead of a division by zero.
  return {total, used, percent_of(static_cast<double>(used), static_cast<double>(total))};
}

// Fills one set of figures in steps: the measured load, then the number of startup items that are
// enabled, then the issues.
SlownessDiagnostics diagnose(shell::App& app, LoadSampler& load) {
  SlownessDiagnostics figures = load.measure(app.tasks().stopping());
  figures.startup_count =
      std::ranges::count(startup_items(app.context().identifier), true, &StartupItem::enabled);
  // Has to come last, since issues() reads the figures set above.
  figures.issues = issues(figures, cleanup::list_drives());
  return figures;
}

// Needs the data folder even when the service could answer, because the folder is what
// backup_status falls back on.
Result<BackupStatusInfo> find_backup_status(shell::App& app, ServiceLink& link) {
  const auto data = platform::data_folder(app.context().identifier);
  if (!data.ok()) return error::config("The app's data folder is unknown: " + data.error().display());
  return backup_status(*data / "ransomware_backups", link, app.tasks().stopping());
}

/// For what only Windows has.
void refuse(shell::Commands& commands, const char* name, const char* sentence) {
  // Captures the pointer and not the text, so the sentence must live as long as the commands do.
  // String literals do.
  commands.add(name, [sentence]() -> Result<> { return error::config(sentence); });
}

void add_quick_fix_commands(shell::Commands& commands) {
  // QuickFixes has to be the one shared object: its turns keep two fixes from running at once, and
  // a new object for each call would let both through.
  commands.add("run_quick_fix",
               [](Shared<QuickFixes> fixes, Shared<db::Database> store, Shared<ServiceLink> link,
                  Arg<"action", std::string> action) { return fixes->run(*action, *store, *link); });
  commands.add("get_quick_fix_shortcuts",
               [](Shared<QuickFixShortcuts> shortcuts) { return shortcuts->list(); });
  commands.add("set_quick_fix_shortcut",
               [](Shared<QuickFixShortcuts> shortcuts, Arg<"action", std::string> action,
                  Arg<"shortcut", std::optional<std::string>> shortcut) {
                 return shortcuts->set(*action, *shortcut);
               });
  // Nothing outside the window can ask for a quick fix here.
  commands.add("take_quick_fix_request", [] { return std::optional<std::string>(); });
}

}  // namespace

void add_performance_commands(shell::Commands& commands) {
  commands.add("get_system_health", [](shell::App& app, Shared<HealthSampler> health) {
    return health->measure(app.tasks().stopping());
  });
  commands.add("diagnose_slowness",
               [](shell::App& app, Shared<LoadSampler> load) { return diagnose(app, *load); });
  commands.add("get_memory_info", [] { return memory_info(); });
  // The name and start time come back from the list the person saw, so that end_process can notice
  // when the id has passed to another process.
  commands.add("end_process",
               [](Arg<"pid", uint32_t> pid, Arg<"name", std::string> name,
                  Arg<"startedAt", uint64_t> started_at) { return end_process(*pid, *name, *started_at); });

  commands.add("get_startup_list", [](shell::App& app) { return startup_items(app.context().identifier); });
  commands.add("set_startup_enabled",
               [](shell::App& app, Arg<"scope", std::string> scope, Arg<"name", std::string> name,
                  Arg<"path", std::string>, Arg<"enabled", bool>) {
                 return set_startup_enabled(app.context().identifier, *scope, *name);
               });
  add_quick_fix_commands(commands);

  commands.add("get_backup_status",
               [](shell::App& app, Shared<ServiceLink> link) { return find_backup_status(app, *link); });
  // These four look nothing up: they return default or empty values at once, so callers get an
  // answer of the usual shape and no error.
  commands.add("check_windows_updates", [] { return WindowsUpdateInfo(); });
  commands.add("check_driver_updates", [] { return DriverUpdates(); });
  commands.add("check_drivers", [] { return std::vector<Json>(); });
  commands.add("scan_registry", [] { return std::vector<Json>(); });
  // Refused instead of left out, so that the caller gets a sentence to show and not an unknown
  // command.
  refuse(commands, "open_startup_settings", "Startup settings are on Windows only.");
  refuse(commands, "open_installed_apps", "Installed apps is on Windows only.");
  refuse(commands, "open_driver_updates", "Windows Update is on Windows only.");
  refuse(commands, "open_system_protection", "System Protection is on Windows only.");
}

}  // namespace performance
