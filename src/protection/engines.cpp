#include "protection/engines.h"

#include <algorithm>

#include "base/logging.h"

namespace protection {

namespace {

using state::ModuleState;

template <class Monitor, class Start>
Result<> drive_monitor(Locked<Monitor>& monitor, bool on, std::string_view name, Start start) {
  const auto held = TRY(monitor.lock());
  if (!on) {
    held->stop();
    return {};
  }
  const Result<> started = start(*held);
  if (started.ok()) return {};
  return error::config(fmt::format("Could not start {}: {}", name, started.error().message));
}

/// Nothing for an id that no module has.
ModuleState* find_module(state::ProtectionState& protection, std::string_view id) {
  const auto found = std::ranges::find(protection.modules, id, &ModuleState::id);
  return found == protection.modules.end() ? nullptr : &*found;
}

void tell_problem(state::AppState& state, std::string_view id, const std::string& problem) {
  const auto held = state.protection.lock();
  if (!held.ok()) return;
  if (ModuleState* module = find_module(**held, id)) module->problem = problem;
}

/// Gives what the person has to know when it fails.
std::string remember_module(db::Database& store, const std::string& id, bool on) {
  const Result<> saved = store.set_setting("module." + id + ".enabled", on ? "true" : "false");
  if (saved.ok()) return "";
  logging::warn("Could not save module {} = {}: {}", id, on, saved.error().display());
  return "This choice could not be saved, and holds until Quelvane is closed.";
}

}  // namespace

bool runs_in_service(std::string_view id) { return id == "realtime" || id == "usb-guard" || id == "process"; }

bool is_unavailable(std::string_view id) { return id == "process" || id == "webcam"; }

Result<Engines> Engines::from_app(const shell::App& app) {
  auto services = scans::Services::from_app(app);
  Engines engines{.watcher = app.find<Locked<monitors::FileWatcher>>(),
                  .shield = app.find<Locked<monitors::RansomwareShield>>(),
                  .usb = app.find<Locked<monitors::UsbGuard>>(),
                  .link = app.find<protection_service::ServiceLink>()};
  if (!services || !engines.watcher || !engines.shield || !engines.usb || !engines.link) {
    return error::config("Protection is still starting");
  }
  engines.services = std::move(*services);
  return engines;
}

Result<> Engines::drive(std::string_view id, bool on) const {
  if (is_unavailable(id)) return {};
  // As for all modules together: the link's own view may change between two of them, and back again.
  const bool runs_here = on && !(runs_in_service(id) && services.state->driven_for_service);
  if (id == "realtime" && on && !runs_here) {
    TRY(watcher->lock())->finish();  // the service never hears of the files that wait
    return {};
  }
  if (id == "realtime") {
    return drive_monitor(*watcher, runs_here, "real-time protection",
                         [&](auto& monitor) { return monitor.start(services); });
  }
  if (id == "ransomware") {
    return drive_monitor(*shield, runs_here, "ransomware shield",
                         [&](auto& monitor) { return monitor.start(services.store); });
  }
  if (id == "usb-guard") {
    return drive_monitor(*usb, runs_here, "USB guard",
                         [&](auto& monitor) { return monitor.start(services); });
  }
  return error::config("No monitor backs module " + std::string(id));
}

Result<> Engines::switch_module(const std::string& id, bool on) const {
  state::AppState& state = *services.state;
  if (find_module(*TRY(state.protection.lock()), id) == nullptr) {
    return error::config("Unknown protection module: " + id);
  }
  if (runs_in_service(id) && link->delegated()) TRY(link->switch_module(id, on));

  const std::lock_guard one_at_a_time(state.switching);
  TRY(drive(id, on));
  const std::string problem = remember_module(*services.store, id, on);
  const auto protection = TRY(state.protection.lock());
  ModuleState* const module = find_module(*protection, id);
  module->enabled = on;
  module->problem = problem;
  return {};
}

void Engines::follow_switches() const {
  const std::lock_guard one_at_a_time(services.state->switching);
  services.state->driven_for_service = link->delegated();
  drive_all();
}

bool Engines::follow_service() const {
  const std::lock_guard one_at_a_time(services.state->switching);
  const bool service_carries_it = link->delegated();
  if (std::exchange(services.state->driven_for_service, service_carries_it) == service_carries_it)
    return false;
  drive_all();
  return true;
}

void Engines::drive_all() const {
  state::AppState& state = *services.state;
  std::vector<ModuleState> modules;
  if (const auto protection = state.protection.lock(); protection.ok()) modules = (*protection)->modules;
  for (const ModuleState& module : modules) {
    const Result<> driven = drive(module.id, module.enabled);
    if (!driven.ok())
      logging::warn("Module {} does not follow its switch: {}", module.id, driven.error().message);
    tell_problem(state, module.id, driven.ok() ? "" : driven.error().message);
  }
}

}  // namespace protection
