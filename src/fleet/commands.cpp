#include "fleet/commands.h"

#include "fleet/status.h"

namespace fleet {

void add_fleet_commands(shell::Commands& commands) {
  commands.add("fleet_status",
               [](Service<db::Database> store, Service<protection_service::ServiceLink> link) {
                 return current_status(*store, *link);
               });
}

}  // namespace fleet
