/*
 * Switches monitors on and off, and keeps the running monitor, the module's entry in the
 * protection state and the stored setting in step. switch_module carries out one new choice, while
 * follow_switches, follow_service and start_missing bring the monitors to what the entries already
 * say. Each of them holds AppState::switching while it calls drive, which picks the monitor and
 * starts, finishes or stops it, depending on who carries the work.
 */
#include "protection/engines.h"

#include <algorithm>

#include "base/logging.h"

namespace protection {

namespace {

using state::ModuleState;

// Only a module that is on and runs here is started. On but run by the service means finish, and
// off means stop, wherever it runs.
Result<> drive_monitor(monitors::Monitor& monitor, bool on, bool in_service, const scans::Services& with) {
  if (on && !in_service)
    return error::or_tell(fmt::format("Could not start {}", monitor.name()), monitor.start(with));
  if (on) monitor.finish();  // the service never hears of the files that wait
  else monitor.stop();
  return {};
}

/// Nothing for an id that no module has.
ModuleState* find_module(state::ProtectionState& protection, std::string_view id) {
  // The pointer leads into the module list itself, so it may be used only while the caller holds
  // the lock on the protection state.
  const auto found = std::ranges::find(protection.modules, id, &ModuleState::id);
  return found == protection.modules.end() ? nullptr : &*found;
}

// Gives a copy, so that the protection state is unlocked again before a monitor starts or stops.
// When the lock fails the list is empty, and the callers drive nothing.
std::vector<ModuleState> modules_of(state::AppState& state) {
  const auto protection = state.protection.lock();
  return protection.ok() ? (*protection)->modules : std::vector<ModuleState>();
}

// An empty problem wipes out the one noted before.
void tell_problem(state::AppState& state, std::string_view id, const std::string& problem) {
  const auto held = state.protection.lock();
  if (!held.ok()) return;
  if (ModuleState* module = find_module(**held, id)) module->problem = problem;
}

/// Gives what the person has to know when it fails.
std::string remember_module(db::Database& store, std::string_view id, bool on) {
  // For the id "abc" switched off, this stores "false" under "module.abc.enabled".
  const Result<> saved = store.set_setting(fmt::format("module.{}.enabled", id), on ? "true" : "false");
  if (saved.ok()) return "";
  logging::warn("Could not save module {} = {}: {}", id, on, saved.error().display());
  return "This choice could not be saved, and holds until Quelvane is closed.";
}

}  // namespace

Result<Engines> Engines::from_app(const shell::App& app) {
  Engines engines;
  // Stores the pointer in its place and tests it in one go.
  const auto found = [&]<class T>(std::shared_ptr<T>& place) { return (place = app.find<T>()) != nullptr; };
  auto services = scans::Services::from_app(app);
  const bool has_all = services && found(engines.watcher) && found(engines.shield) && found(engines.usb) &&
                       found(engines.webcam) && found(engines.process) && found(engines.link);
  if (!has_all) return error::config("Protection is still starting");
  engines.services = std::move(*services);
  return engines;
}

// A module that isn't available counts as driven, though nothing was started or stopped.
Result<> Engines::drive(const state::Module& module, bool on) const {
  if (!module.is_available) return {};
  // As for all modules together: the link's own view may change between two of them, and back again.
  const bool in_service = module.runs_in_service && services.state->driven_for_service;
  // Two layers come back: the optional is empty when no monitor has this id, and the Result inside
  // tells whether locking or starting failed.
  const auto driven = with_monitor(module, [&](auto& monitor) -> Result<> {
    return drive_monitor(*TRY(monitor.lock()), on, in_service, services);
  });
  return driven.value_or(error::config("No monitor backs module " + std::string(module.id)));
}

Result<> Engines::switch_module(std::string_view id, bool on) const {
  state::AppState& state = *services.state;
  // The lock is gone after this statement. What known points to lies in the copy and stays valid
  // for the rest of the call.
  const std::vector<ModuleState> modules = TRY(state.protection.lock())->modules;
  const auto known = std::ranges::find(modules, id, &ModuleState::id);
  if (known == modules.end()) return error::config("Unknown protection module: " + std::string(id));
  // The service is asked first, so its refusal leaves everything here as it was. Switching isn't
  // locked yet, so other switches needn't wait for the answer.
  if (known->runs_in_service && link->delegated()) TRY(link->switch_module(std::string(id), on));

  const std::lock_guard one_at_a_time(state.switching);
  TRY(drive(*known, on));
  // A choice that can't be saved doesn't undo the switch: the call succeeds, and the text becomes
  // the module's problem.
  const std::string problem = remember_module(*services.store, id, on);
  const auto protection = TRY(state.protection.lock());
  // Looked up again because known belongs to the copy, where a change would be lost.
  ModuleState* const module = find_module(*protection, id);
  module->enabled = on;
  module->problem = problem;
  return {};
}

void Engines::follow_switches() const {
  const std::lock_guard one_at_a_time(services.state->switching);
  // Must be set before drive_all, since drive goes by this value and not by the link.
  services.state->driven_for_service = link->delegated();
  drive_all();
}

bool Engines::follow_service() const {
  const std::lock_guard one_at_a_time(services.state->switching);
  const bool service_carries_it = link->delegated();
  // The exchange stores the new value and gives the old one. From false to true every module is
  // driven; from true to true nothing happens.
  if (std::exchange(services.state->driven_for_service, service_carries_it) == service_carries_it)
    return false;
  drive_all();
  return true;
}

void Engines::start_missing() const {
  const std::lock_guard one_at_a_time(services.state->switching);
  for (const ModuleState& module : modules_of(*services.state)) {
    if (is_missing(module)) follow_switch(module);
  }
}

void Engines::drive_all() const {
  for (const ModuleState& module : modules_of(*services.state)) follow_switch(module);
}

/// The log hears of a failure once, however often it comes.
void Engines::follow_switch(const ModuleState& module) const {
  // The module is a copy from before this attempt, so its problem is that of the last round. A
  // first failure differs from "" and is logged; the same text next time is not. Success writes ""
  // below, so a later failure is logged again.
  const Result<> driven = drive(module, module.enabled);
  const std::string problem = driven.ok() ? "" : driven.error().message;
  if (!driven.ok() && problem != module.problem)
    logging::warn("Module {} does not follow its switch: {}", module.id, problem);
  tell_problem(*services.state, module.id, problem);
}

bool Engines::is_missing(const ModuleState& module) const {
  const bool is_here = !module.runs_in_service || !services.state->driven_for_service;
  if (!module.enabled || !module.is_available || !is_here) return false;
  const auto is_running = [](auto& monitor) { return monitor.lock_anyway()->is_running(); };
  // Without a monitor behind it, a module counts as running; otherwise start_missing would try it
  // again on each call.
  return !with_monitor(module, is_running).value_or(true);
}

}  // namespace protection
