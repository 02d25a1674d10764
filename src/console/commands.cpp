/*
 * Registers one shell command that hands the caller's yes or no, with the store, service link and
 * report signal, to share_programs.
 */
#include "console/commands.h"

#include "console/shared_programs.h"

namespace console {

void add_console_commands(shell::Commands& commands) {
  commands.add(
      "fleet_share_programs",
      [](Arg<"share", bool> share, Shared<db::Database> store, Shared<protection_service::ServiceLink> link,
         Shared<fleet::ReportSignal> signal) { return share_programs(share, *store, *link, *signal); });
}

}  // namespace console
