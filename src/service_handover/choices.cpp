/*
 * Sends the service three things in turn: this program's modules, its update choice and gaming
 * mode. Each step handles its own failure, so one that is not taken does not hold up the next.
 * Modules go out on every call, while the other two compare with what the service last accepted.
 */
#include "service_handover/choices.h"

#include "base/logging.h"
#include "protection/status.h"

namespace service_handover {

using protection_service::ModuleRun;

void Choices::tell() {
  tell_modules();
  tell_updates();
  tell_gaming_mode();
}

void Choices::tell_modules() {
  const auto status = protection::build_status(engines_);
  if (!status.ok()) return;
  std::vector<ModuleRun> own;
  for (const types::ModuleStatus& module : status->modules) {
    if (state::runs_in_service(module.id)) continue;
    own.push_back({.id = module.id, .enabled = module.enabled, .running = module.status == "active"});
  }
  const Result<> told = engines_.link->call({"app_modules", {{"modules", record::to_json(own)}}});
  if (!told.ok()) logging::debug("The service did not take this app's modules: {}", told.error().display());
}

void Choices::tell_updates() {
  const std::optional<updates::Choice> choice = update_choice_();
  // Only an accepted choice is noted, so a refused one differs from the note and goes out again on
  // the next call.
  if (!choice || choice == told_updates_) return;
  const Result<> told = engines_.link->call(
      {"app_updates",
       {{"by_itself", choice->automatic}, {"install_id", record::to_json(choice->install_id)}}});
  if (told.ok()) told_updates_ = choice;
  else logging::debug("The service did not take this app's update choice: {}", told.error().display());
}

/// On is told again and again: the service may have started anew meanwhile.
void Choices::tell_gaming_mode() {
  const bool is_on = engines_.services.state->gaming_mode;
  // Off needs telling only after an accepted on. With both false nothing is sent; once on was
  // accepted, off is sent on each call until the service answers Done.
  if (!is_on && !told_gaming_mode_) return;
  const auto reply = service_->ask({"gaming_mode", {{"enabled", is_on}}});
  if (reply.ok() && std::holds_alternative<protection_service::Done>(*reply)) told_gaming_mode_ = is_on;
}

}  // namespace service_handover
