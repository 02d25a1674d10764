/*
 * Counts, for each module, the threat_log rows whose value in the module's own column equals its
 * alert text, and takes the newest detection time.
 */
#include <fmt/format.h>

#include "db/database.h"
#include "state/modules.h"

namespace db {

Result<std::map<std::string, Database::ModuleAlerts>> Database::module_alerts() {
  std::map<std::string, ModuleAlerts> alerts;
  for (const state::Module& module : state::all_modules()) {
    TRY(read()->query(
        fmt::format("SELECT COUNT(*), MAX(detected_at) FROM threat_log WHERE {} = ?1", module.alerts.column),
        [&](const Row& row) {
          // COUNT without GROUP BY gives a row even where nothing matches, so a quiet module still
          // gets an entry, with 0.
          alerts[std::string(module.id)] = {static_cast<uint32_t>(row.integer(0).value_or(0)), row.text(1)};
        },
        module.alerts.text));
  }
  return alerts;
}

}  // namespace db
