#include "base/logging.h"
#include "base/times.h"
#include "db/database.h"

namespace db {

namespace {

/// As a whole or not at all.
Result<> do_once(Sqlite& writer, std::string_view marker, Result<> (*clean_up)(Sqlite& writer)) {
  bool done_before = false;
  TRY(writer.query(
      "SELECT 1 FROM settings WHERE key = ?1", [&](const Row&) { done_before = true; }, marker));
  if (done_before) return {};
  return writer.in_transaction([&]() -> Result<> {
    TRY(clean_up(writer));
    TRY(writer.change("INSERT OR REPLACE INTO settings (key, value) VALUES (?1, ?2)", marker,
                      times::rfc3339(times::now())));
    return {};
  });
}

/// Camera, microphone and process alerts were recorded on a guess.
Result<> remove_guessed_monitor_alerts(Sqlite& writer) {
  const int devices =
      TRY(writer.change("DELETE FROM threat_log WHERE name IN ('Unauthorized.Camera.Access', "
                        "'Unauthorized.Microphone.Access')"));
  const int processes = TRY(writer.change("DELETE FROM threat_log WHERE threat_type = 'Suspicious Process'"));
  TRY(writer.change("UPDATE app_stats SET threats_blocked = MAX(0, threats_blocked - ?1) WHERE id = 1",
                    int64_t{processes}));
  if (devices + processes > 0) {
    logging::info("Removed {} guessed camera/mic and {} guessed process alerts", devices, processes);
  }
  return {};
}

/// Each scan wrote another row for every file that still waited. There may be hundreds of thousands, of a few
/// files: emptying the table and writing what stays takes a quarter of the time that deleting the rest does.
Result<> remove_repeated_reports(Sqlite& writer) {
  return writer.run(R"(
CREATE TEMP TABLE kept AS SELECT * FROM threat_log
  WHERE COALESCE(action_taken, 'reported') NOT IN ('reported', 'cleared', 'allowed')
  OR rowid IN (SELECT MAX(rowid) FROM threat_log GROUP BY path, name, COALESCE(action_taken, 'reported'));
DELETE FROM threat_log;
INSERT INTO threat_log SELECT * FROM kept ORDER BY rowid;
DROP TABLE kept;
)");
}

}  // namespace

Result<> Database::clean_up_after_earlier_versions(Sqlite& writer) {
  TRY(do_once(writer, "cleanup_guessed_monitor_alerts", remove_guessed_monitor_alerts));
  // Overwriting all that becomes free would take as much room on the disk again, and twice the time.
  TRY(writer.run("PRAGMA secure_delete = FAST"));
  const Result<> removed = do_once(writer, "cleanup_repeated_reports", remove_repeated_reports);
  TRY(writer.run("PRAGMA secure_delete = ON"));
  // A full disk has no room for this, and the program must start there, too.
  if (!removed.ok()) logging::warn("Repeated reports stay in the history: {}", removed.error().display());
  return {};
}

}  // namespace db
