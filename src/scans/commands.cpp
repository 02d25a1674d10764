#include "scans/commands.h"

#include "db/database.h"
#include "protection_service/link.h"
#include "scans/scans.h"
#include "shell/folder_dialog.h"

namespace scans {

namespace {

using protection_service::ServiceLink;

Result<std::string> start_scan(shell::App& app, ServiceLink& link, const std::string& type) {
  if (type == "recheck") return error::scan("A re-check starts from recheck_findings");
  if (type == "custom") return error::scan("Custom Scan starts from start_custom_scan");
  if (link.delegated()) TRY(link.call({"scan_start", {{"scan_type", type}}}));
  else TRY(scans::launch_scan(app, type));
  return type + "_scan_started";
}

Result<std::string> custom_scan_root(const std::filesystem::path& chosen) {
  if (!chosen.is_absolute()) return error::scan("That location is not a folder on this PC.");
  std::string root = chosen.native();
  std::error_code unreadable;
  if (std::filesystem::is_directory(root, unreadable)) return root;
  return error::scan(root + " is not a folder that can be scanned.");
}

Result<std::optional<std::string>> start_custom_scan(shell::App& app, ServiceLink& link) {
  const auto chosen = ask_for_folder(app, "Choose a folder to scan");
  if (!chosen) return std::optional<std::string>();
  std::string root = TRY(custom_scan_root(*chosen));
  if (link.delegated()) TRY(link.call({"scan_custom", {{"folder", root}}}));
  else TRY(scans::launch_scan(app, "custom", {{root}}));
  return std::optional(std::move(root));
}

/// How many findings are looked at again.
Result<uint32_t> recheck_findings(shell::App& app, db::Database& store, ServiceLink& link) {
  if (link.delegated()) return link.call<uint32_t>({"scan_recheck"});
  std::vector<std::string> paths;
  for (db::ThreatLogEntry& finding : TRY(store.unresolved_findings())) {
    paths.push_back(std::move(finding.path));
  }
  const auto count = static_cast<uint32_t>(paths.size());
  if (count > 0) TRY(scans::launch_scan(app, "recheck", std::move(paths)));
  return count;
}

/// A command without arguments that changes the current scan.
void add_steering(shell::Commands& commands, const char* name, const char* request,
                  Result<> (*steer)(state::AppState&)) {
  commands.add(name, [=](Service<state::AppState> state, Service<ServiceLink> link) {
    return link->delegated() ? link->call({request}) : steer(*state);
  });
}

}  // namespace

void add_scan_commands(shell::Commands& commands) {
  commands.add("start_scan", [](shell::App& app, Service<ServiceLink> link,
                                Arg<"scanType", std::string> type) { return start_scan(app, *link, type); });
  commands.add("start_custom_scan",
               [](shell::App& app, Service<ServiceLink> link) { return start_custom_scan(app, *link); });
  commands.add("recheck_findings",
               [](shell::App& app, Service<db::Database> store, Service<ServiceLink> link) {
                 return recheck_findings(app, *store, *link);
               });
  commands.add("get_scan_progress", [](Service<state::AppState> state, Service<ServiceLink> link) {
    return link->delegated() ? link->call<types::ScanProgress>({"scan_progress"})
                             : scans::scan_progress(*state);
  });
  add_steering(commands, "pause_scan", "scan_pause", scans::pause);
  add_steering(commands, "resume_scan", "scan_resume", scans::resume);
  add_steering(commands, "cancel_scan", "scan_cancel", scans::cancel);
  commands.add("get_scan_history", [](Service<db::Database> store, Service<ServiceLink> link,
                                      Arg<"limit", std::optional<uint32_t>> limit) {
    using History = std::vector<types::ScanHistoryEntry>;
    const uint32_t wanted = limit->value_or(20);
    return link->delegated() ? link->call<History>({"scan_history", {{"limit", wanted}}})
                             : store->get_scan_history(wanted);
  });
}

}  // namespace scans
