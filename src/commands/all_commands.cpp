/*
 * Puts together the full set of commands. built_commands() lets each area register its own, and
 * all_commands() then fills the gaps from the fixed list of names, so that a listed name without a
 * command still gets a readable error. Each call makes a new set.
 */
#include "commands/all_commands.h"

#include "commands/account.h"
#include "commands/activity.h"
#include "commands/application_information.h"
#include "commands/cloud.h"
#include "commands/engine.h"
#include "commands/exclusions.h"
#include "commands/firewall.h"
#include "commands/monitors.h"
#include "commands/open_folder.h"
#include "commands/passwords.h"
#include "commands/problems.h"
#include "commands/protection.h"
#include "commands/quarantine.h"
#include "commands/rules.h"
#include "commands/scan_schedule.h"
#include "commands/scans.h"
#include "commands/settings.h"
#include "commands/statistics.h"
#include "commands/threat_log.h"
#include "commands/update_history.h"
#include "integrity.h"
#include "notify.h"
#include "platform_support.h"
#include "startup.h"
#include "threat_database.h"

namespace commands {

// Contains only commands that do something. A new area needs its call here, or its listed names
// get the error from all_commands().
shell::Commands built_commands() {
  shell::Commands commands;
  add_account_commands(commands);
  add_activity_commands(commands);
  add_application_information_commands(commands);
  add_cloud_commands(commands);
  add_engine_commands(commands);
  add_exclusion_commands(commands);
  add_firewall_commands(commands);
  add_monitor_commands(commands);
  add_open_folder_commands(commands);
  add_password_commands(commands);
  add_problem_commands(commands);
  add_protection_commands(commands);
  add_quarantine_commands(commands);
  add_rule_commands(commands);
  add_scan_commands(commands);
  add_scan_schedule_commands(commands);
  add_settings_commands(commands);
  add_statistics_commands(commands);
  add_threat_log_commands(commands);
  add_update_history_commands(commands);
  integrity::add_commands(commands);
  notify::add_commands(commands);
  platform_support::add_commands(commands);
  startup::add_commands(commands);
  threat_database::add_commands(commands);
  return commands;
}

shell::Commands all_commands() {
  shell::Commands commands = built_commands();
  for (const std::string_view name : command_names()) {
    // The built commands must be in before this loop, as it leaves alone what is found. It only
    // adds: a built command whose name is not in the list stays usable.
    if (commands.find(std::string(name)) != nullptr) continue;
    commands.add(std::string(name),
                 []() -> Result<> { return error::config("This is not in Quelvane yet."); });
  }
  return commands;
}

}  // namespace commands
