/*
 * Tells what each module covers by joining the module list, the monitor behind each module and the
 * alert counts of the local store. Where the service link has an answer of its own, for counts or
 * for watched folders, it takes the place of the local one; otherwise the local one stands.
 */
#include "protection/coverage.h"

#include "platform/mounts.h"

namespace protection {

namespace {

using Alerts = std::map<std::string, db::Database::ModuleAlerts>;

/// For the modules that the service runs, its own counts.
Alerts count_alerts(const Engines& engines) {
  using Count = std::pair<uint32_t, std::optional<std::string>>;
  // A store that can't be read counts as one without alerts, so that coverage is still shown.
  Alerts alerts = engines.services.store->module_alerts().value_or({});
  if (!engines.link->delegated()) return alerts;
  auto counted = engines.link->call<std::map<std::string, Count>>({"module_alerts"});
  if (!counted.ok()) return alerts;
  for (const state::Module& module : state::all_modules()) {
    if (!module.runs_in_service) continue;
    const std::string id(module.id);
    // The lookup creates an empty entry for a module that the service didn't name. With 3 alerts
    // counted here and none told by the service, the module ends with 0 and no latest alert.
    alerts[id] = {(*counted)[id].first, (*counted)[id].second};
  }
  return alerts;
}

monitors::Coverage describe(const state::Module& module, const Engines& engines) {
  auto told = engines.with_monitor(
      module, [&](auto& monitor) { return monitor.lock_anyway()->coverage(*engines.services.store); });
  // The service may watch other folders.
  const auto folders = engines.link->folders();
  if (told && folders && module.id == monitors::FileWatcher::kModule) told->watches = *folders;
  // Empty coverage stands for a module that no monitor backs.
  return told.value_or(monitors::Coverage());
}

}  // namespace

std::vector<ModuleCoverage> module_coverage(const Engines& engines) {
  std::vector<ModuleCoverage> modules;
  Alerts alerts = count_alerts(engines);
  for (const state::Module& module : state::all_modules()) {
    const std::string id(module.id);
    auto [watches, how] = describe(module, engines);
    modules.push_back({id, std::move(watches), std::move(how), alerts[id].count, alerts[id].latest});
  }
  return modules;
}

std::vector<WatchedFolder> watched_folders(const Engines& engines) {
  std::vector<std::filesystem::path> folders = monitors::FileWatcher::get_watch_paths();
  // The link's folders replace the local ones and are not merged with them, just as in describe.
  if (const auto theirs = engines.link->folders()) folders.assign(theirs->begin(), theirs->end());
  std::vector<WatchedFolder> watched;
  for (const std::filesystem::path& folder : folders)
    watched.push_back({folder, platform::real_place(folder)});
  return watched;
}

}  // namespace protection
