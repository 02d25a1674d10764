#include "fleet/console_changes.h"

namespace fleet {

Result<std::vector<ConsoleChange>> console_changes(db::Database& store) {
  const auto kept = TRY(store.get_setting("fleet_console_changes"));
  return record::read<std::vector<ConsoleChange>>(kept.value_or("")).value_or({});
}

}  // namespace fleet
