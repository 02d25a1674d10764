/*
 * Writes and reads the log of threats, in which the last row for a path tells what became of that
 * file. New rows pass from insert_threat() to write_threat(); one that can't be stored is set
 * aside, unless it tells of a quarantine. threat_log() stores such rows before it hands out the
 * writer, so changes have to get theirs from it. threat_log_rows(), find_detection() and
 * open_report() look at the rows set aside as well as at the file. A report stays open while its
 * action says "reported", and the remaining methods renew, move, close or reopen it.
 */
#include "db/threat_log.h"

#include <fmt/format.h>
#include <tuple>

#include "base/logging.h"
#include "db/activity.h"
#include "db/database.h"
#include "db/exclusions.h"
#include "db/findings.h"
#include "db/unwritten_threats.h"
#include "platform/accounts.h"
#include "state/detection.h"

namespace db {

namespace {

// Everything gives no WHERE at all, while the other texts begin with one. A caller may add AND
// only behind those, as reopen_findings() does with Findings.
std::string_view condition(ThreatFilter filter) {
  switch (filter) {
    case ThreatFilter::Everything: return "";
    case ThreatFilter::NotPrivacy: return "WHERE LOWER(threat_type) <> 'privacy'";
    case ThreatFilter::Findings:
      // A scan and a monitor may both report a file. The row written last tells what became of it. The page
      // asks every few seconds, and the log only grows: with the few alerts looked up apart, the index alone
      // tells the last rows, several times as fast.
      return "WHERE rowid IN (SELECT MAX(rowid) FROM threat_log WHERE rowid NOT IN ("
             "SELECT rowid FROM threat_log WHERE action_taken = 'alerted' "
             "OR LOWER(threat_type) IN ('privacy', 'suspicious process') "
             "OR name = 'Ransomware Behavior Detected') GROUP BY path)";
    // A row without an action counts as reported. The last row is looked for among all actions but
    // alerts, and only then must it be a report: where a file has a report in row 5 and a
    // quarantine in row 9, row 9 is its last, so the file isn't listed.
    case ThreatFilter::Reports:
      // There are few of them in a long log.
      return "WHERE COALESCE(action_taken, 'reported') = 'reported' AND rowid IN (SELECT MAX(rowid) "
             "FROM threat_log WHERE path IN (SELECT path FROM threat_log "
             "WHERE COALESCE(action_taken, 'reported') = 'reported') "
             "AND COALESCE(action_taken, 'reported') <> 'alerted' "
             "AND LOWER(threat_type) NOT IN ('privacy', 'suspicious process') "
             "AND name <> 'Ransomware Behavior Detected' GROUP BY path)";
    case ThreatFilter::Alerts: return "WHERE action_taken = 'alerted' AND LOWER(threat_type) <> 'privacy'";
    case ThreatFilter::Settled:
      return "WHERE id NOT IN (SELECT id FROM quarantine_items WHERE under_way = 'taking')";
  }
  return "";
}

ThreatLogEntry entry_of(const types::ThreatInfo& threat, const std::optional<std::string>& source,
                        std::string_view action) {
  return {threat.id,          threat.name,        threat.path,         threat.severity,
          threat.threat_type, threat.detected_at, std::string(action), source};
}

std::string_view order(ThreatFilter filter) {
  switch (filter) {
    // Agrees with comes_before(), and the rowid decides between equal times.
    case ThreatFilter::Findings:
    case ThreatFilter::Reports: return "of_others, detected_at DESC, rowid DESC";
    // A scan moves the times of all reports that still wait. Whoever looks for what is new must not find them
    // on top again.
    case ThreatFilter::Settled: return "rowid DESC";
    default: return "detected_at DESC, rowid DESC";
  }
}

/// A row that says anything but "quarantined" stays as it is.
Result<> note_left_quarantine(Sqlite& writer, std::string_view id, std::string_view action) {
  // An unknown id changes no row and is a success too.
  TRY(writer.change("UPDATE threat_log SET action_taken = ?2 WHERE id = ?1 AND action_taken = 'quarantined'",
                    id, action));
  return {};
}

/// Another account can have any number of harmful files that quarantine never gets: it changes each of them
/// once it was found, or nobody else may remove them.
Result<> forget_old_reports_of_others(Sqlite& writer) {
  constexpr int64_t kMost = 1000;
  // LIMIT -1 sets no limit and is there because OFFSET needs one before it. The newest 1000 are
  // passed over and the rest go: of 1003 such reports, the three with the lowest rowids.
  TRY(writer.change(
      "DELETE FROM threat_log WHERE rowid IN (SELECT rowid FROM threat_log WHERE of_others = 1 "
      "AND COALESCE(action_taken, 'reported') = 'reported' ORDER BY rowid DESC LIMIT -1 OFFSET ?1)",
      kMost));
  return {};
}

}  // namespace

// The times stand on opposite sides, which turns their order around: entries that aren't of others
// go first, and among equals 10:05 comes before 10:00.
bool comes_before(const ThreatLogEntry& one, const ThreatLogEntry& other) {
  return std::tie(one.of_others, other.detected_at) < std::tie(other.of_others, one.detected_at);
}

// Relies on the order of kEntryColumns: seven texts, then the source, which may be missing, then
// of_others. A row where one of the seven isn't a text reads as nothing, and so is left out of
// lists. open_report() puts the digest behind them, as column 9.
std::optional<ThreatLogEntry> read_entry(const Row& row) {
  auto texts = row.texts<7>();
  if (!texts) return std::nullopt;
  auto& [id, name, path, severity, threat_type, detected_at, action] = *texts;
  return ThreatLogEntry{
      std::move(id),          std::move(name),   std::move(path), std::move(severity), std::move(threat_type),
      std::move(detected_at), std::move(action), row.text(7),     row.integer(8) == 1};
}

// The failure is returned even when the row was set aside, so it doesn't mean that the row is
// lost. A row about a quarantine isn't set aside: its caller has nothing but the failure to go by.
Result<> Database::insert_threat(const types::ThreatInfo& threat, const std::optional<std::string>& source,
                                 std::string_view action, const std::optional<std::string>& sha256) {
  // Whoever looked at a file while another took it reports it late, and the last row tells what became of it.
  // A quarantine that ends after this one puts its own row last, in finish_quarantine().
  const bool is_report = action == actions::kReported;
  // The disk may take its time, so it is asked before anybody has to wait for the writer.
  const bool was_taken = is_report && took_from(*read(), threat.path, threat.detected_at);
  // Something lies at the path again although the file was taken. Without this mark write_threat()
  // would drop the report as a late one.
  const bool came_back = was_taken && look_at_found(threat.path).ok();
  UnwrittenThreat row = {.entry = entry_of(threat, source, action), .sha256 = sha256, .came_back = came_back};
  row.entry.of_others = action != actions::kAlerted && platform::may_be_another_accounts(threat.path);
  // TRY leaves only the lambda, so a writer that can't be had ends up in `written` as well, and
  // the row can still be set aside.
  const auto write = [&]() -> Result<> { return write_threat(*TRY(threat_log()), row); };
  Result<> written = write();
  if (!written.ok() && action != actions::kQuarantined) keep_unwritten(std::move(row), written.error());
  return written;
}

void Database::insert_alert(const types::ThreatInfo& alert) {
  // Logging is enough here, since insert_threat() has set the row aside by then.
  const Result<> told = insert_threat(alert, std::nullopt, actions::kAlerted);
  if (!told.ok()) logging::error("The alert {} has to wait: {}", alert.name, told.error().display());
}

Result<> Database::write_threat(Sqlite& writer, const UnwrittenThreat& row) {
  const ThreatLogEntry& entry = row.entry;
  const bool is_report = entry.action == actions::kReported;
  // Asked again with the writer in hand: the file may have been taken since insert_threat()
  // looked. A late report is dropped as a success, so that it isn't set aside.
  if (is_report && !row.came_back && took_from(writer, entry.path, entry.detected_at)) return {};
  // What an earlier row with this id knew outlives its replacement: its source wins, its digest
  // fills in for a missing one, and its time stays unless the new row is a report. A find of 10:00
  // that goes to quarantine at 10:05 thus keeps 10:00. The replacement gets a new rowid, which
  // makes it the last row for its path.
  TRY(writer.change(
      "INSERT OR REPLACE INTO threat_log (id, name, path, severity, threat_type, detected_at, source, "
      "action_taken, sha256, of_others) VALUES (?1, ?2, ?3, ?4, ?5, "
      "COALESCE((SELECT detected_at FROM threat_log WHERE id = ?1 AND ?8 <> 'reported'), ?6), "
      "COALESCE((SELECT source FROM threat_log WHERE id = ?1), ?7), ?8, "
      "COALESCE(?9, (SELECT sha256 FROM threat_log WHERE id = ?1)), ?10)",
      entry.id, entry.name, entry.path, entry.severity, entry.threat_type, entry.detected_at, entry.source,
      entry.action, row.sha256, int64_t{entry.of_others}));
  if (is_report && entry.of_others) TRY(forget_old_reports_of_others(writer));
  // Behind the insert, so that a failed one raises nothing.
  if (entry.action == actions::kAlerted && is_activity_type(entry.threat_type)) alert_signal_.raise();
  return {};
}

// Rows set aside go in first: they get lower rowids than whatever the caller adds, and its UPDATE
// finds them. When they can't be written, the caller gets the failure instead of a writer.
Result<Database::Connection> Database::threat_log() {
  auto writer = TRY(conn());
  TRY(write_unwritten(*writer));
  return writer;
}

Result<std::vector<ThreatLogEntry>> Database::threat_log_rows(ThreatFilter filter, uint32_t limit) {
  // A copy, so that the lock isn't held while the file is read.
  const UnwrittenThreats unwritten = *unwritten_.lock_anyway();  // first: the file may take them meanwhile
  auto written = TRY(read()->list(fmt::format("SELECT {} FROM threat_log {} ORDER BY {} LIMIT ?1",
                                              kEntryColumns, condition(filter), order(filter)),
                                  read_entry, int64_t{limit}));
  return with_unwritten(std::move(written), unwritten, filter, limit);
}

// A row set aside is newer than the one the file may have under the same id, so it is asked first.
// An id that is found nowhere is a success without an entry.
Result<std::optional<ThreatLogEntry>> Database::find_detection(std::string_view id) {
  const auto has_id = [&](const UnwrittenThreat& row) { return row.entry.id == id; };
  if (const auto row = last_unwritten(has_id)) return std::optional(row->entry);
  auto found = TRY(
      read()->list(fmt::format("SELECT {} FROM threat_log WHERE id = ?1", kEntryColumns), read_entry, id));
  return found.empty() ? std::nullopt : std::optional(std::move(found.front()));
}

Result<std::vector<types::ThreatInfo>> Database::get_recent_threats(uint32_t limit) {
  std::vector<types::ThreatInfo> threats;
  for (ThreatLogEntry& row : TRY(threat_log_rows(ThreatFilter::Everything, limit))) {
    // The action isn't passed on, and the last field is the same text for each row, whatever
    // became of the file.
    threats.push_back({std::move(row.id), std::move(row.name), std::move(row.path), std::move(row.severity),
                       std::move(row.threat_type), std::move(row.detected_at), "suspicious"});
  }
  return threats;
}

// The last row for the path decides, not the last report: one that was followed by a quarantine is
// no longer open. Without a name the report's name is compared with itself, so any will do. A
// failure to read looks the same as no report.
std::optional<OpenReport> Database::open_report(std::string_view path, std::optional<std::string_view> name) {
  const auto is_open = [&](const ThreatLogEntry& report) {
    return report.action == actions::kReported && report.name == name.value_or(report.name);
  };
  const auto has_path = [&](const UnwrittenThreat& row) { return row.entry.path == path; };
  // Newer than the file's rows, so it decides alone, also when it says that nothing is open.
  if (const auto row = last_unwritten(has_path))
    return is_open(row->entry) ? std::optional(OpenReport{row->entry, row->sha256}) : std::nullopt;
  auto last = read()->list(
      fmt::format("SELECT {}, sha256 FROM threat_log WHERE path = ?1 ORDER BY rowid DESC LIMIT 1",
                  kEntryColumns),
      [](const Row& row) -> std::optional<OpenReport> {
        auto entry = read_entry(row);
        if (!entry) return std::nullopt;
        return OpenReport{std::move(*entry), row.text(9)};
      },
      path);
  if (!last.ok() || last->empty()) return std::nullopt;
  OpenReport& report = last->front();
  return is_open(report) ? std::optional(std::move(report)) : std::nullopt;
}

// Lets a report follow a file that was moved. The same digest must have been reported elsewhere,
// the file must be gone from there, and the one found here must not have been written or created
// after that report.
void Database::follow_content(const types::Detection& found) {
  constexpr int64_t kMost = 10;  // the disk is asked for each
  // An empty digest tells nothing about the content, and a path with an open report of its own
  // needs no other.
  if (found.sha256.empty() || open_report(found.threat.path)) return;
  // Another account could bring the same content, and have the person's report stand for its own file. But of
  // what has left /tmp, nobody knows whose it was.
  const int64_t of_others = platform::may_be_another_accounts(found.threat.path);
  // For a file that isn't of others the bound is 0, and reports of both kinds match; for one that
  // may be, it is 1, and only reports marked the same way do.
  auto places = read()->list(
      "SELECT path FROM threat_log WHERE sha256 = ?1 AND action_taken = 'reported' AND detected_at >= ?2 "
      "AND of_others >= ?3 ORDER BY rowid DESC LIMIT ?4",
      [](const Row& row) { return row.text(0); }, found.sha256, times::rfc3339(times::now() - kWorthALook),
      of_others, kMost);
  const auto facts = look_at_found(found.threat.path);
  for (const std::string& place : std::move(places).value_or({})) {
    // The digest led to some row of that place, which needn't be its last. Only the last one tells
    // whether the report is still open.
    const auto report = open_report(place);
    if (!report || found_file_there(place, report->detected_at)) continue;
    if (facts.ok() && written_after_found(facts->modified, report->detected_at, times::now())) continue;
    if (created_after_found(found.file, report->detected_at)) continue;
    // Taken for each report that passed the checks, and not before, so that nobody waits for the
    // writer while the disk is asked. The action may have changed meanwhile, which is why the
    // statement checks it again.
    const auto writer = threat_log();
    if (!writer.ok()) return;
    // The last row of a file tells what became of it.
    (*writer)
        ->change(
            "UPDATE threat_log SET path = ?2, of_others = ?3, "
            "rowid = (SELECT MAX(rowid) + 1 FROM threat_log) WHERE id = ?1 AND action_taken = 'reported' "
            "AND NOT EXISTS (SELECT 1 FROM quarantine_items AS item WHERE item.id = threat_log.id)",
            report->id, found.threat.path, of_others)
        .ignore();
  }
}

// The report keeps its id, path and source, and takes the rest from the new find. One that was
// closed meanwhile stays as it is, which is a success too.
Result<> Database::renew_report(std::string_view id, const types::Detection& found) {
  const types::ThreatInfo& threat = found.threat;
  const auto renew = [&]() -> Result<> {
    TRY(TRY(threat_log())
            ->change("UPDATE threat_log SET name = ?2, severity = ?3, threat_type = ?4, detected_at = ?5, "
                     "sha256 = ?6 WHERE id = ?1 AND COALESCE(action_taken, 'reported') = 'reported'",
                     id, threat.name, threat.severity, threat.threat_type, threat.detected_at, found.sha256));
    return {};
  };
  Result<> renewed = renew();
  if (renewed.ok()) return renewed;
  // Only whole rows can be set aside, not an UPDATE, so one is put together from the new find and
  // the id and source of the report. Where that is closed or can't be looked up, nothing is kept.
  const auto report = find_detection(id).value_or(std::nullopt);
  if (!report || report->action != actions::kReported) return renewed;
  UnwrittenThreat row = {.entry = entry_of(threat, report->source, report->action), .sha256 = found.sha256};
  row.entry.id = report->id;
  keep_unwritten(std::move(row), renewed.error());
  return renewed;
}

// All paths are closed or, after a failure, none. The result counts rows, not paths: two open
// reports of one file make 2.
Result<uint64_t> Database::close_findings(const std::vector<std::string>& paths, std::string_view action) {
  uint64_t closed = 0;
  const auto writer = TRY(threat_log());
  TRY(writer->in_transaction([&]() -> Result<> {
    auto close =
        TRY(writer->prepare_change("UPDATE threat_log SET action_taken = ?2 "
                                   "WHERE path = ?1 AND COALESCE(action_taken, 'reported') = 'reported'"));
    for (const std::string& path : paths) closed += static_cast<uint64_t>(TRY(close.run(path, action)));
    return {};
  }));
  return closed;
}

// A row is reopened when the removed exclusion, which `before` holds alone, covers its path or its
// digest and allows() no longer lets it pass. The exclusion must therefore be gone from what
// allows() asks before this is called, or no row would qualify.
Result<> Database::reopen_findings(const Exclusion& removed) {
  const ExclusionSet before({removed});
  const auto was_covered_alone = [&](const Row& row) -> std::optional<std::string> {
    const types::Detection found{.sha256 = row.text(2).value_or(""), .file = row.text(1).value_or("")};
    const bool was_covered = before.covers(found.file.native()) || before.trusts(found.sha256);
    return was_covered && !allows(found) ? row.text(0) : std::nullopt;
  };
  const auto writer = TRY(threat_log());
  // The order matters: the digests filled in first are what the query then chooses by, and one
  // transaction keeps a failure from leaving half of it done.
  return writer->in_transaction([&]() -> Result<> {
    // Of what came back from quarantine, only its exclusion tells the digest.
    TRY(
        writer->change("UPDATE threat_log SET sha256 = ?2 WHERE path = ?1 AND sha256 IS NULL "
                       "AND action_taken IN ('allowed', 'restored')",
                       removed.path, removed.sha256));
    // Where no exclusion does, the file came back under another name.
    const std::vector<std::string> ids =
        TRY(writer->list(fmt::format("SELECT id, path, COALESCE(sha256, (SELECT sha256 FROM exclusions WHERE "
                                     "path = threat_log.path ORDER BY rowid DESC LIMIT 1)) AS digest "
                                     "FROM threat_log {} AND (action_taken = 'allowed' OR "
                                     "(action_taken = 'restored' AND digest IS NOT NULL))",
                                     condition(ThreatFilter::Findings)),
                         was_covered_alone));
    // The ids were all read before, so these changes can't disturb the query that chose them.
    auto reopen =
        TRY(writer->prepare_change("UPDATE threat_log SET action_taken = 'reported' WHERE id = ?1"));
    for (const std::string& id : ids) TRY(reopen.run(id));
    return {};
  });
}

Result<> Database::mark_threat_restored(std::string_view id) {
  return note_left_quarantine(*TRY(threat_log()), id, actions::kRestored);
}

// Makes it an open report again, unless a later row for the same path says otherwise.
Result<> Database::mark_threat_reported(std::string_view id) {
  return note_left_quarantine(*TRY(threat_log()), id, actions::kReported);
}

// The row with this id changes whatever its action was, the others of its path only where they are
// open reports. For an unknown id the inner SELECT gives null, which equals no path, so nothing
// changes.
Result<> Database::mark_threat_allowed(std::string_view id) {
  TRY(TRY(threat_log())
          ->change("UPDATE threat_log SET action_taken = 'allowed' WHERE id = ?1 "
                   "OR (path = (SELECT path FROM threat_log WHERE id = ?1) AND COALESCE(action_taken, "
                   "'reported') = 'reported')",
                   id));
  return {};
}

}  // namespace db
