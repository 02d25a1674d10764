#include "protection/status.h"

#include <algorithm>
#include <cerrno>

#include "base/logging.h"
#include "base/text.h"
#include "db/database.h"
#include "platform/answering.h"
#include "shell/platform_support.h"

namespace protection {

namespace {

using Folders = std::vector<std::filesystem::path>;

/// What a monitor does at this moment, here or in the service.
struct Run {
  bool is_running = false;
  /// Why it misses something though it runs.
  std::string problem = {};
};

std::string name_of(const std::filesystem::path& folder) {
  return text::valid_utf8((folder.has_filename() ? folder.filename() : folder).native());
}

/// A folder that may not be read is told among the blocked ones.
std::string tell_unwatched(const std::vector<platform::UnwatchedFolder>& folders) {
  const auto found =
      std::ranges::find_if(folders, [](const auto& folder) { return folder.error.system_error != EACCES; });
  if (found == folders.end()) return "";
  return fmt::format("{} is not watched: {}", name_of(found->folder), found->error.message);
}

/// While somebody starts or stops the monitor, it is told as its switch stands.
Run look_at(const state::ModuleState& module, const Engines& engines) {
  const auto run = engines.with_monitor(module, [&](auto& monitor) -> Run {
    const auto held = monitor.try_lock();
    if (!held) return {.is_running = module.enabled && !monitor.is_poisoned()};
    if (!(*held)->is_running()) return {};
    std::string problem = engines.services.store->untold(module);
    if (problem.empty()) problem = tell_unwatched((*held)->unwatched());
    return {.is_running = true, .problem = std::move(problem)};
  });
  return run.value_or(Run());
}

/// Those that the monitor can't do without, though the system may hide them from the program.
Folders needed_folders(const state::Module& module) {
  if (module.id == monitors::FileWatcher::kModule) return monitors::FileWatcher::get_watch_paths();
  if (module.id != monitors::RansomwareShield::kModule) return {};
  return monitors::RansomwareShield::get_default_protected_dirs();
}

/// Adds the names of those that the system hides from the program. False when it hides every one.
bool note_blocked(Folders folders, std::vector<std::string>& names) {
  constexpr std::chrono::seconds kPatience(1);
  std::erase_if(folders, platform::leads_elsewhere);  // one that is silent is told as unwatched
  for (const auto& folder : folders) platform::is_silent(folder, kPatience);  // asks all at once
  std::erase_if(folders, [&](const auto& folder) { return !platform::answers(folder, kPatience); });
  const Folders blocked = platform_support::blocked_folders(folders);
  for (const std::filesystem::path& folder : blocked) {
    if (std::ranges::find(names, name_of(folder)) == names.end()) names.push_back(name_of(folder));
  }
  std::error_code unreadable;
  const auto there = std::ranges::count_if(
      folders, [&](const auto& folder) { return std::filesystem::is_directory(folder, unreadable); });
  return blocked.empty() || std::cmp_not_equal(blocked.size(), there);
}

void add_module(types::ProtectionStatus& status, const state::ModuleState& module, const Engines& engines) {
  const auto in_service = module.runs_in_service ? engines.link->module(module.id) : std::nullopt;
  const bool is_on = in_service ? in_service->enabled : module.enabled;
  const Run run = in_service ? Run{.is_running = in_service->running} : look_at(module, engines);
  if (module.id == monitors::FileWatcher::kModule) status.real_time_protection = run.is_running;

  const bool sees_folders = !run.is_running || note_blocked(needed_folders(module), status.blocked_folders);
  const bool is_healthy = run.is_running && run.problem.empty() && sees_folders;
  const std::string problem = !sees_folders         ? "The system keeps it out of its folders."
                              : run.problem.empty() ? module.problem
                                                    : run.problem;
  status.modules.push_back({.id = std::string(module.id),
                            .name = std::string(module.name),
                            .enabled = is_on,
                            .status = !module.is_available ? "unavailable"
                                      : !is_on             ? "inactive"
                                      : is_healthy         ? "active"
                                                           : "error",
                            .note = problem.empty() ? std::nullopt : std::optional(problem)});
}

/// The service's own while it carries the work. What can't be read now is as it was read last.
std::optional<types::FindingSummary> findings(const Engines& engines) {
  if (auto told = engines.link->findings()) return told;
  const auto read = engines.services.store->finding_summary();
  const auto last = engines.services.state->findings.lock_anyway();
  if (read.ok()) *last = *read;
  else logging::warn("Could not read the findings: {}", read.error().display());
  return *last;
}

}  // namespace

Judgement judge(const std::vector<types::ModuleStatus>& modules,
                const std::optional<types::FindingSummary>& findings) {
  const uint32_t score = state::ProtectionState::security_score_from(modules);
  if (findings && (findings->needs_action != 0 || findings->alerts_to_review != 0))
    return {"threats", std::min(score, 40u)};
  if (findings && findings->to_check != 0) return {"attention", std::min(score, 70u)};
  if (score >= 100) return {findings ? "protected" : "unknown", 100};
  if (score >= 50) return {"partial", score};
  return {score > 0 ? "at-risk" : "disabled", score};
}

Result<types::ProtectionStatus> build_status(const Engines& engines) {
  const auto found = findings(engines);
  // Copied, since the disk is asked below.
  const state::ProtectionState protection = *TRY(engines.services.state->protection.lock());
  types::ProtectionStatus status{.unresolved_threats = found ? found->needs_action : 0,
                                 .findings = found,
                                 .runs_in_app = !engines.link->delegated(),
                                 .definition_version = protection.definition_version,
                                 .last_definition_update = protection.last_definition_update,
                                 .known_threats = protection.known_threats};
  for (const state::ModuleState& module : protection.modules) add_module(status, module, engines);
  const auto [overall, score] = judge(status.modules, found);
  status.overall_status = overall;
  status.security_score = score;
  return status;
}

}  // namespace protection
