#include "console/commands.h"

#include "console/shared_programs.h"

namespace console {

void add_console_commands(shell::Commands& commands) {
  commands.add(
      "fleet_share_programs",
      [](Arg<"share", bool> share, Service<db::Database> store, Service<protection_service::ServiceLink> link,
         Service<fleet::ReportSignal> signal) { return share_programs(share, *store, *link, *signal); });
}

}  // namespace console
