#include "base/logging.h"
#include "base/times.h"
#include "db/database.h"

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

}  // namespace db
