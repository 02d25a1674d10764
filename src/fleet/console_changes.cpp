#include "fleet/console_changes.h"

namespace fleet {

Result<std::vector<ConsoleChange>> console_changes(db::Database& store) {
  return store.get_list<ConsoleChange>("fleet_console_changes");
}

}  // namespace fleet
