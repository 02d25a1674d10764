#include <fmt/format.h>

#include "base/logging.h"
#include "base/times.h"
#include "db/database.h"
#include "db/findings.h"
#include "state/modules.h"

namespace db {

/// Earlier versions recorded camera, microphone and process alerts on a guess. They are deleted once, as a
/// whole.
Result<> Database::remove_guessed_monitor_alerts(Sqlite& writer) {
  constexpr std::string_view kMarker = "cleanup_guessed_monitor_alerts";
  bool done_before = false;
  TRY(writer.query(
      "SELECT 1 FROM settings WHERE key = ?1", [&](const Row&) { done_before = true; }, kMarker));
  if (done_before) return {};

  int devices = 0;
  int processes = 0;
  TRY(writer.in_transaction([&]() -> Result<> {
    devices =
        TRY(writer.change("DELETE FROM threat_log WHERE name IN ('Unauthorized.Camera.Access', "
                          "'Unauthorized.Microphone.Access')"));
    processes = TRY(writer.change("DELETE FROM threat_log WHERE threat_type = 'Suspicious Process'"));
    TRY(writer.change("UPDATE app_stats SET threats_blocked = MAX(0, threats_blocked - ?1) WHERE id = 1",
                      int64_t{processes}));
    TRY(writer.change("INSERT OR REPLACE INTO settings (key, value) VALUES (?1, ?2)", kMarker,
                      times::rfc3339(times::now())));
    return {};
  }));
  if (devices + processes > 0) {
    logging::info("Removed {} guessed camera/mic and {} guessed process alerts", devices, processes);
  }
  return {};
}

Result<std::map<std::string, Database::ModuleAlerts>> Database::module_alerts() {
  std::map<std::string, ModuleAlerts> alerts;
  for (const state::Module& module : state::all_modules()) {
    TRY(read()->query(
        fmt::format("SELECT COUNT(*), MAX(detected_at) FROM threat_log WHERE {}", module.alerts),
        [&](const Row& row) {
          alerts[std::string(module.id)] = {static_cast<uint32_t>(row.integer(0).value_or(0)), row.text(1)};
        }));
  }
  return alerts;
}

Result<std::vector<ThreatLogEntry>> Database::older_waiting_alerts(
    const std::vector<ThreatLogEntry>& rows, const std::unordered_set<std::string>& waiting) {
  std::unordered_set<std::string> missing = waiting;
  for (const ThreatLogEntry& row : rows) missing.erase(review_key(row.id));
  if (missing.empty()) return std::vector<ThreatLogEntry>();
  const std::vector<std::string> keys(missing.begin(), missing.end());
  return read()->list("SELECT " + std::string(kEntryColumns) +
                          " FROM threat_log WHERE action_taken = 'alerted' "
                          "AND substr(id, 1, 56) IN (SELECT value FROM json_each(?1)) "
                          "ORDER BY detected_at DESC, rowid DESC",
                      read_entry, record::write(keys));
}

}  // namespace db
