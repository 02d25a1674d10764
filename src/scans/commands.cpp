/*
 * Connects the page's scan commands with whoever carries them out, the protection service or this
 * process. Starting and steering ask service_scans() anew at each call, so a scan that began here
 * is steered here even once the service is back. For the service, the request travels over the
 * link; here it goes to launch_scan() or to a function such as pause(). The history goes by
 * delegated() alone.
 */
#include "scans/commands.h"

#include "db/database.h"
#include "db/threat_log.h"
#include "platform/answering.h"
#include "protection_service/link.h"
#include "scans/scans.h"
#include "shell/folder_dialog.h"

namespace scans {

namespace {

using protection_service::ServiceLink;

/// Has the service scan. What the last scan here found is not current any more.
template <class T = void>
Result<T> scan_in_service(state::AppState& state, ServiceLink& link,
                          const protection_service::Request& request) {
  // The service is asked before the lock is taken, so the local state stays free while the call
  // waits.
  Result<T> begun = link.call<T>(request);
  const auto ours = state.scan.lock_anyway();
  // A local scan may have begun since the caller looked, and its state must survive. Otherwise the
  // old result is cleared, because scan_progress() falls back to it while the service reports
  // Idle.
  if (begun.ok() && !ours->is_under_way()) *ours = {};
  return begun;
}

Result<std::string> start_scan(shell::App& app, state::AppState& state, ServiceLink& link,
                               const std::string& type) {
  // These two need paths, which this command has no argument for; launch_scan() below is given
  // none.
  if (type == "recheck") return error::scan("A re-check starts from recheck_findings");
  if (type == "custom") return error::scan("Custom Scan starts from start_custom_scan");
  if (service_scans(state, link)) TRY(scan_in_service(state, link, {"scan_start", {{"scan_type", type}}}));
  else TRY(launch_scan(app, type));
  return type + "_scan_started";
}

Result<std::string> custom_scan_root(const std::filesystem::path& chosen) {
  if (!chosen.is_absolute()) return error::scan("That location is not a folder on this PC.");
  std::string root = chosen.native();
  // The check has its own copy of the path. With an error code, is_directory() gives false for a
  // path that is missing or can't be looked at, instead of throwing a filesystem error.
  const auto is_folder = [root](auto) {
    std::error_code unreadable;
    return std::filesystem::is_directory(root, unreadable);
  };
  // Where nobody answers, the scan tells.
  if (platform::look_anywhere<bool>(root, is_folder, {}).value_or(true)) return root;
  return error::scan(root + " is not a folder that can be scanned.");
}

Result<std::optional<std::string>> start_custom_scan(shell::App& app, state::AppState& state,
                                                     ServiceLink& link) {
  const auto chosen = ask_for_folder(app, "Choose a folder to scan");
  // No choice is no failure: the page gets an empty value and nothing starts.
  if (!chosen) return std::optional<std::string>();
  std::string root = TRY(custom_scan_root(*chosen));
  if (service_scans(state, link)) TRY(scan_in_service(state, link, {"scan_custom", {{"folder", root}}}));
  else TRY(launch_scan(app, "custom", {{root}}));
  return std::optional(std::move(root));
}

/// How many findings are looked at again.
Result<uint32_t> recheck_findings(shell::App& app, state::AppState& state, db::Database& store,
                                  ServiceLink& link) {
  // The service finds and counts the findings itself; the store here is not read then.
  if (service_scans(state, link)) return scan_in_service<uint32_t>(state, link, {"scan_recheck"});
  std::vector<std::string> paths;
  for (db::ThreatLogEntry& finding : TRY(store.unresolved_findings())) {
    paths.push_back(std::move(finding.path));
  }
  const auto count = static_cast<uint32_t>(paths.size());
  // Without unresolved findings nothing is launched: the answer is 0, and the state of the last
  // scan stays as it is.
  if (count > 0) TRY(launch_scan(app, "recheck", std::move(paths)));
  return count;
}

/// A command without arguments that changes the current scan.
void add_steering(shell::Commands& commands, const char* name, const char* request,
                  Result<> (*steer)(state::AppState&)) {
  // The capture copies the pointer and not the text, so `request` must live as long as the command
  // does; the calls below pass literals.
  commands.add(name, [=](Shared<state::AppState> state, Shared<ServiceLink> link) {
    return service_scans(*state, *link) ? link->call({request}) : steer(*state);
  });
}

}  // namespace

void add_scan_commands(shell::Commands& commands) {
  using State = Shared<state::AppState>;
  using Link = Shared<ServiceLink>;
  commands.add("start_scan", [](shell::App& app, State state, Link link, Arg<"scanType", std::string> type) {
    return start_scan(app, *state, *link, type);
  });
  commands.add("start_custom_scan",
               [](shell::App& app, State state, Link link) { return start_custom_scan(app, *state, *link); });
  commands.add("recheck_findings", [](shell::App& app, State state, Shared<db::Database> store, Link link) {
    return recheck_findings(app, *state, *store, *link);
  });
  commands.add("get_scan_progress", [](State state, Link link) { return scan_progress(*state, *link); });
  add_steering(commands, "pause_scan", "scan_pause", pause);
  add_steering(commands, "resume_scan", "scan_resume", resume);
  add_steering(commands, "cancel_scan", "scan_cancel", cancel);
  commands.add("get_scan_history", [](Shared<db::Database> store, Shared<ServiceLink> link,
                                      Arg<"limit", std::optional<uint32_t>> limit) {
    using History = std::vector<types::ScanHistoryEntry>;
    const uint32_t wanted = limit->value_or(20);
    // Here delegated() decides and not service_scans(): a scan under way in this process doesn't
    // change where the history is read.
    return link->delegated() ? link->call<History>({"scan_history", {{"limit", wanted}}})
                             : store->get_scan_history(wanted);
  });
}

}  // namespace scans
