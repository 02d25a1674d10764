#pragma once

#include "console/check_reports.h"
#include "console/kept_checks.h"
#include "console/orders.h"
#include "console/program_reports.h"
#include "console/threat_reports.h"
#include "console/web_blocks.h"
#include "fleet/quick_fixes.h"
#include "state/types.h"

/// What the company's console hears of this computer.
namespace console {

struct OsReport {
  std::optional<std::string> name;
  std::optional<std::string> version;
  std::string arch;
  /// Only Windows has it.
  std::optional<std::string> smart_app_control;

  static constexpr auto fields =
      record::fields(record::field("name", &OsReport::name), record::field("version", &OsReport::version),
                     record::field("arch", &OsReport::arch),
                     record::field("smart_app_control", &OsReport::smart_app_control));
};

struct AppReport {
  std::string version;
  std::string install_source;
  /// Of the threat database.
  std::string definitions;

  static constexpr auto fields = record::fields(record::field("version", &AppReport::version),
                                                record::field("install_source", &AppReport::install_source),
                                                record::field("definitions", &AppReport::definitions));
};

struct ModuleReport {
  std::string id;
  std::string name;
  std::string status;

  static constexpr auto fields =
      record::fields(record::field("id", &ModuleReport::id), record::field("name", &ModuleReport::name),
                     record::field("status", &ModuleReport::status));
};

struct ProtectionReport {
  std::string status = "unknown";
  /// Of the modules alone; the page's score also falls with what was found.
  uint32_t score = 0;
  bool realtime = false;
  std::vector<ModuleReport> modules;
  uint32_t alerts_to_review = 0;
  uint32_t to_check = 0;
  bool app_open = true;

  static constexpr auto fields = record::fields(
      record::field("status", &ProtectionReport::status), record::field("score", &ProtectionReport::score),
      record::field("realtime", &ProtectionReport::realtime),
      record::field("modules", &ProtectionReport::modules),
      record::field("alerts_to_review", &ProtectionReport::alerts_to_review),
      record::field("to_check", &ProtectionReport::to_check),
      record::field("app_open", &ProtectionReport::app_open));
};

/// The system's own updates. This edition doesn't know them, and leaves both empty.
struct UpdatesReport {
  std::optional<uint32_t> pending;
  std::optional<std::string> last_check;

  static constexpr auto fields = record::fields(record::field("pending", &UpdatesReport::pending),
                                                record::field("last_check", &UpdatesReport::last_check));
};

/// One report. The console refuses it when a member is missing, misplaced or there twice. Lists and objects
/// that may be left out are not there when there is nothing to tell; an empty `file_states` or `programs` is
/// news, too.
struct FleetReport {
  std::string hostname;
  OsReport os;
  AppReport app;
  ProtectionReport protection;
  std::vector<CheckReport> checks;
  std::optional<uint32_t> checks_score;
  UpdatesReport updates;
  types::AppStats stats;
  std::optional<std::string> last_scan_at;
  uint64_t quarantine_count = 0;
  std::vector<ThreatReport> threats;
  std::optional<std::vector<FileStateReport>> file_states;
  bool programs_shared = false;
  std::optional<std::vector<ProgramReport>> programs;
  std::vector<ActionResult> action_results;
  std::vector<fleet::QuickFixRun> quick_fixes;
  std::vector<WebBlock> web_blocks;
  std::vector<std::string> reviewed_alerts;
  /// This edition tells the console nothing of What's Watching.
  bool watching_shared = false;

  static constexpr auto fields = record::fields(
      record::field("hostname", &FleetReport::hostname), record::field("os", &FleetReport::os),
      record::field("app", &FleetReport::app), record::field("protection", &FleetReport::protection),
      record::field("checks", &FleetReport::checks),
      record::field("checks_score", &FleetReport::checks_score),
      record::field("updates", &FleetReport::updates), record::field("stats", &FleetReport::stats),
      record::field("last_scan_at", &FleetReport::last_scan_at),
      record::field("quarantine_count", &FleetReport::quarantine_count),
      record::field("threats", &FleetReport::threats),
      record::left_out("file_states", &FleetReport::file_states),
      record::field("programs_shared", &FleetReport::programs_shared),
      record::left_out("programs", &FleetReport::programs),
      record::left_out("action_results", &FleetReport::action_results),
      record::left_out("quick_fixes", &FleetReport::quick_fixes),
      record::left_out("web_blocks", &FleetReport::web_blocks),
      record::left_out("reviewed_alerts", &FleetReport::reviewed_alerts),
      record::field("watching_shared", &FleetReport::watching_shared));
};

/// How this computer stands now, and what the console hasn't heard yet. What can't be read is left out or
/// counts as none; `protection` is nothing when nobody can tell. Checking the computer's set-up may take a
/// minute.
FleetReport build_report(db::Database& store, KeptChecks& checks,
                         const std::optional<types::ProtectionStatus>& protection, const Clock& clock);

/// After the console acknowledged the report: what it carried is not told again, and a time of joining that
/// still lies ahead gives way to the present one. Belongs into the one change of the membership that keeps
/// the answer. Results of orders are settled by forget_sent_results().
Result<> settle(db::SettingsInHand& settings, const FleetReport& report, times::Time now);

}  // namespace console
