/*
 * Builds the table of commands for the whole program. Each part brings a function that adds its
 * own commands to a shell::Commands; all_commands hands one and the same object to each function
 * in turn and returns it filled. Nothing is kept here between calls, so each call builds a new
 * table. A part's commands reach the result only if its function stands in the list: including its
 * header is not enough.
 */
#include "app/all_commands.h"

#include "app/activity.h"
#include "app/application_information.h"
#include "app/open_folder.h"
#include "app/settings.h"
#include "app/startup.h"
#include "backups/commands.h"
#include "breach_watch/commands.h"
#include "cleanup/commands.h"
#include "console/commands.h"
#include "device_health/commands.h"
#include "engine/commands.h"
#include "engine/threat_database.h"
#include "error_report/window_problems.h"
#include "findings/detection_decisions.h"
#include "findings/exclusions.h"
#include "findings/threat_log.h"
#include "firewall/commands.h"
#include "fleet/commands.h"
#include "network_cutoff/commands.h"
#include "password_vault/commands.h"
#include "performance/commands.h"
#include "protection/commands.h"
#include "protection/integrity.h"
#include "protection/monitor_commands.h"
#include "quarantine/commands.h"
#include "scans/commands.h"
#include "scans/schedule_commands.h"
#include "setup_checks/commands.h"
#include "shell/notify.h"
#include "shell/platform_support.h"
#include "sign_in/commands.h"
#include "software/commands.h"
#include "software/installed_programs.h"
#include "uninstall_lock/commands.h"
#include "updates/commands.h"
#include "usage/commands.h"
#include "watching/commands.h"
#include "web_protection/commands.h"
#include "website_check/commands.h"

namespace app {

shell::Commands all_commands() {
  shell::Commands commands;
  // The type of the list is deduced from its entries, so all must be functions of exactly the same
  // type, the void(shell::Commands&) with which add_activity_commands is declared. An entry with
  // another return type, a further parameter or noexcept stops the build, and so does a name with
  // overloads.
  for (const auto add : {
           // A new part needs its header among the includes and one entry here. The entries
           // without a namespace are looked up from within app.
           notify::add_commands,
           platform_support::add_commands,
           error_report::add_problem_commands,
           fleet::add_fleet_commands,
           console::add_console_commands,
           engine::add_engine_commands,
           threat_database::add_commands,
           findings::add_threat_log_commands,
           findings::add_detection_decision_commands,
           findings::add_exclusion_commands,
           quarantine::add_quarantine_commands,
           scans::add_scan_commands,
           scans::add_scan_schedule_commands,
           protection::add_protection_commands,
           protection::add_monitor_commands,
           integrity::add_commands,
           sign_in::add_account_commands,
           password_vault::add_password_commands,
           breach_watch::add_breach_commands,
           firewall::add_firewall_commands,
           updates::add_update_commands,
           software::add_software_commands,
           uninstall_lock::add_uninstall_lock_commands,
           web_protection::add_web_protection_commands,
           network_cutoff::add_network_cutoff_commands,
           software::add_installed_program_commands,
           setup_checks::add_setup_check_commands,
           watching::add_watching_commands,
           usage::add_usage_commands,
           backups::add_backup_commands,
           cleanup::add_cleanup_commands,
           performance::add_performance_commands,
           website_check::add_website_check_commands,
           device_health::add_device_health_commands,
           startup::add_commands,
           add_activity_commands,
           add_application_information_commands,
           add_open_folder_commands,
           add_settings_commands,
       }) {
    // Runs once for each entry, in the order of the list, so an entry that stands there twice
    // would add its commands twice.
    add(commands);
  }
  return commands;
}

}  // namespace app
