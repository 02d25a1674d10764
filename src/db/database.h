#pragma once

#include <array>
#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "base/files.h"
#include "base/locked.h"
#include "base/newest.h"
#include "base/record.h"
#include "base/times.h"
#include "db/sqlite.h"
#include "platform/files_apart.h"

namespace local_secret {
enum class Purpose;
}
namespace state {
struct Module;
}
namespace types {
struct AppStats;
struct Detection;
struct FindingSummary;
struct ScanHistoryEntry;
struct ScanResult;
struct ThreatInfo;
}  // namespace types

namespace db {

// What the store takes and gives. Whoever uses one includes its header: a line in the records of one feature
// then rebuilds that feature alone.
struct ActivityEntry;
struct AppInfo;
struct AppRow;
struct CacheEntry;
struct Exclusion;
class ExclusionSet;
struct Finding;
struct OpenReport;
struct PeriodRow;
struct QuarantineItem;
enum class ThreatFilter;
struct ThreatLogEntry;
struct UnwrittenThreat;
struct UpdateHistoryEntry;

/// The settings while one hold of the store's writer changes several of them.
class SettingsInHand {
 public:
  explicit SettingsInHand(Sqlite& writer) : writer_(writer) {}
  /// Empty when the key was never written.
  Result<std::string> get(std::string_view key);
  Result<> set(std::string_view key, std::string_view value);
  template <class Entry>
  Result<std::vector<Entry>> get_list(std::string_view key) {
    return record::read_entries<Entry>(TRY(get(key)));
  }
  template <class Entry>
  Result<> change_list(std::string_view key, const std::function<void(std::vector<Entry>&)>& change) {
    std::vector<Entry> entries = TRY(get_list<Entry>(key));
    change(entries);
    return set(key, record::write(entries));
  }
  /// Keeps the first 500 ids of 1 to 56 bytes.
  Result<> set_console_waiting(const std::vector<std::string>& ids);

 private:
  Sqlite& writer_;
};

/// The local store: one SQLite file in the data folder that keeps everything between two runs. One handle
/// serves the whole process, from any thread. Every operation may wait for the disk, and fails with a
/// Database error that carries SQLite's text. Each group of methods has a source file of its own.
class Database : public std::enable_shared_from_this<Database> {
 public:
  /// Opens "quelvane.db" in the folder, creates both where they are missing, and brings an older file up to
  /// date. Fails after some seconds while it is open anywhere else, also in this process.
  static Result<std::shared_ptr<Database>> open(const std::filesystem::path& folder);

  // settings.cpp: small remembered texts
  /// Nothing when the key was never written.
  Result<std::optional<std::string>> get_setting(std::string_view key);
  /// For readers to whom a key that is absent or can't be read means the same.
  std::string setting_or(std::string_view key, std::string_view otherwise);
  Result<> set_setting(std::string_view key, std::string_view value);
  Result<std::map<std::string, std::string>> get_all_settings();

  /// A setting that keeps a list, of texts or of records; empty when it was never written. Only the store can
  /// fail: an entry that can't be read is left out, and a text that is no list has none. Whatever damaged it,
  /// the next change makes the list whole again.
  template <class Entry>
  Result<std::vector<Entry>> get_list(std::string_view key) {
    return record::read_entries<Entry>(TRY(get_setting(key)).value_or(""));
  }
  /// Reads, changes and writes it in one hold of the writer, so that of two changes at once none is lost.
  /// `change` takes the entries by reference, and must not use the store. When it throws, the list stays as
  /// it was, and the store takes no more writes: like every lock whose holder failed.
  template <class Entry>
  Result<> change_list(std::string_view key, const std::function<void(std::vector<Entry>&)>& change) {
    const auto writer = TRY(conn());
    return SettingsInHand(*writer).change_list(key, change);
  }

  /// The ids of the alerts that wait in the company's console.
  Result<std::unordered_set<std::string>> console_waiting();

  /// What a change needs to find, so that a slow one never writes over a newer value. Nothing as value stands
  /// for a key that was never written.
  struct Unchanged {
    std::string key;
    std::optional<std::string> value;
  };
  /// Writes all of these settings or none; false, and nothing written, when `unchanged` has changed by now.
  Result<bool> change_settings(const std::map<std::string, std::string>& settings,
                               const Unchanged& unchanged);
  /// The same for changes that need to read, too: `change` runs as a whole, and when it fails or throws,
  /// every setting stays as it was. It must not use the store but through what it is handed.
  Result<bool> change_settings(const Unchanged& unchanged,
                               const std::function<Result<>(SettingsInHand&)>& change);

  // sealed_settings.cpp: settings that hold a secret. They ask the keychain, so never on the main thread.
  /// Nothing when it was never written, is empty, or can't be opened on this account (the log tells).
  Result<std::optional<std::string>> get_sealed_setting(std::string_view key, local_secret::Purpose purpose);
  /// An empty value is stored empty. When sealing fails nothing is written, and that is an error.
  Result<> set_sealed_setting(std::string_view key, std::string_view value, local_secret::Purpose purpose);

  // activity.cpp: the newest 200 things done for the person
  Result<> record_activity(std::string_view kind, std::string_view status, bool done,
                           std::string_view message);
  /// Newest first.
  Result<std::vector<ActivityEntry>> activity_log(uint32_t limit);

  // threat_log.cpp: every detection and every alert about behaviour
  /// A row of the same id gives way, but who found the threat stays, and so does the time unless this is a
  /// report. Writes no report of a file that went into quarantine since it was found. `sha256` is the content
  /// that was found, if it is known. A failure means that the store's file refused the row, as on a full
  /// disk: a report or an alert then waits in memory, where all readers of the log find it, until it is
  /// written.
  Result<> insert_threat(const types::ThreatInfo& threat, const std::optional<std::string>& source,
                         std::string_view action, const std::optional<std::string>& sha256 = {});
  /// The same for an alert about behaviour. When it has to wait, the log says so.
  void insert_alert(const types::ThreatInfo& alert);
  /// Newest first where the filter says nothing else, at most `limit`. Of reports about what another account
  /// may have put there, only the last thousand are kept.
  Result<std::vector<ThreatLogEntry>> threat_log_rows(ThreatFilter filter, uint32_t limit);
  /// Nothing for an unknown id.
  Result<std::optional<ThreatLogEntry>> find_detection(std::string_view id);
  /// Newest first. Each has the verdict "suspicious": the log does not keep it.
  Result<std::vector<types::ThreatInfo>> get_recent_threats(uint32_t limit);
  /// The report of this path, while it is open and under this name, if one is given; nothing also when the
  /// store can't tell.
  std::optional<OpenReport> open_report(std::string_view path, std::optional<std::string_view> name = {});
  /// For whoever has found a file, before it asks for its report: where there is none, those of the last days
  /// that are of the same content, and whose files are gone, are of this file from now on. Programs rename
  /// what they have just written, and what was found under the first name needs no decision of its own. What
  /// was written since is another copy, and news.
  void follow_content(const types::Detection& found);
  /// The report, while it is open, is now of the file as it was found this time. What the file refuses waits
  /// in the same way.
  Result<> renew_report(std::string_view id, const types::Detection& found);
  /// Closes every open report of these paths as "cleared" or "allowed", and returns how many there were.
  Result<uint64_t> close_findings(const std::vector<std::string>& paths, std::string_view action);
  /// Reports again what the person had allowed or restored, and only this exclusion covered.
  Result<> reopen_findings(const Exclusion& removed);
  Result<> mark_threat_restored(std::string_view id);
  /// For one that may not be in quarantine after all.
  Result<> mark_threat_reported(std::string_view id);
  /// With every other open report of the same file.
  Result<> mark_threat_allowed(std::string_view id);
  /// Raised by every alert that a company's console wants to hear of at once.
  WakeUp& alert_signal() { return alert_signal_; }

  // unwritten_threats.cpp: what the file refuses of the threat log, as on a full disk
  /// Writes what waits, in its order. Fails at the first that is refused again.
  Result<> write_unwritten();
  /// Does so every few seconds while anything waits, until `stop`. For one thread.
  void go_on_writing(const Clock& clock, const std::stop_token& stop);
  /// For the person: what this module found and the file refuses, and why; empty when nothing waits.
  std::string untold(const state::Module& module);

  // findings.cpp: what the log's rows mean today
  /// One for each file that was found, the person's own first, and then the newest; only of the rows that are
  /// `wanted`, when that is given. Looks whether the files are still there.
  Result<std::vector<Finding>> findings(const std::function<bool(const ThreatLogEntry&)>& wanted = {});
  /// Those that need action.
  Result<std::vector<ThreatLogEntry>> unresolved_findings();
  Result<types::FindingSummary> finding_summary();
  Result<std::unordered_set<std::string>> reviewed_ids();
  Result<> add_reviewed(std::string_view id);
  /// False for a detection that is unknown, or nothing to review.
  Result<bool> mark_reviewed(std::string_view id);

  // monitor_alerts.cpp
  struct ModuleAlerts {
    uint32_t count = 0;
    std::optional<std::string> latest;
  };
  /// For each protection module that raises alerts.
  Result<std::map<std::string, ModuleAlerts>> module_alerts();

  // scan_history.cpp
  /// The new row's id.
  Result<std::string> begin_scan(std::string_view scan_type, std::string_view started_at);
  /// A row that is missing is written anew.
  Result<> finish_scan(std::string_view id, const types::ScanResult& result, std::string_view status);
  Result<> insert_scan_as(const types::ScanResult& result, std::string_view status);
  /// Marks scans that ended with the program as stopped, and returns how many there were.
  Result<uint64_t> close_unfinished_scans();
  /// Newest first, without re-checks.
  Result<std::vector<types::ScanHistoryEntry>> get_scan_history(uint32_t limit);
  Result<uint64_t> scans_completed();
  /// Nothing when there was none, or when the history can't be read.
  std::optional<times::Time> last_full_scan();

  // statistics.cpp
  Result<types::AppStats> get_app_stats();
  /// Adds `more` to the statistics that the program holds in memory, and stores them. It keeps their lock
  /// meanwhile; otherwise an older copy may come last.
  void add_to_stats(Locked<types::AppStats>& held, const types::AppStats& more);
  /// The same, with the number of scans that the history tells.
  types::AppStats shown_stats(types::AppStats stats);

  // exclusions.cpp: what is left out of scanning
  /// Newest first.
  Result<std::vector<Exclusion>> list_exclusions();
  /// Builds the set in memory from the table.
  Result<> load_exclusions();
  Result<Exclusion> add_exclusion(std::string_view kind, std::string_view path,
                                  const std::optional<std::string>& sha256);
  /// Refuses a whole drive.
  Result<Exclusion> exclude_folder(std::string_view path);
  /// An unknown id is no error.
  Result<> remove_exclusion(std::string_view id);
  bool is_excluded_path(const std::filesystem::path& path) const;
  /// Whether a file with this SHA-256 was marked safe.
  bool is_trusted(std::string_view digest) const;
  /// Whether the person wants what was found left alone. They may decide so at any time after the look at it.
  bool allows(const types::Detection& found) const;

  // file_hash_cache.cpp: digests of files that a scan need not read again
  /// Gives them one by one: there are hundreds of thousands.
  Result<> get_all_cache_entries(const std::function<void(std::string path, const CacheEntry&)>& take);
  /// All of them or none.
  Result<> upsert_cache_entries(const std::vector<std::pair<std::string, CacheEntry>>& entries);
  /// All of them or none; returns how many there were.
  Result<uint64_t> delete_cache_entries(const std::vector<std::string>& paths);
  Result<uint64_t> cache_count();
  /// Row numbers and paths behind `row`, in order, for reading the table page by page.
  Result<std::vector<std::pair<int64_t, std::string>>> cache_paths_after(int64_t row, int64_t limit);
  /// Those written longest ago.
  Result<std::vector<std::string>> oldest_cache_paths(int64_t limit);
  Result<> clear_file_cache();
  /// For a table that can't be read any more. Everything else in the store stays.
  Result<> make_file_cache_anew();

  // quarantine_items.cpp
  /// What is in quarantine now, newest first.
  Result<std::vector<QuarantineItem>> get_quarantine_items();
  /// Lists a file that is being taken in, until finish_quarantine() tells when it was. An item of the same id
  /// is replaced.
  Result<> insert_quarantine_item(const QuarantineItem& item);
  Result<> finish_quarantine(std::string_view id, std::string_view at);
  /// False for an unknown id.
  Result<bool> restore_quarantine_item(std::string_view id);
  /// Notes that the item is being deleted, until delete_quarantine_item().
  Result<> begin_quarantine_deletion(std::string_view id);
  /// False also for one that is still being taken in: its file would be in the vault, and in no list.
  Result<bool> delete_quarantine_item(std::string_view id);
  /// The items with which this began and did not end: "taking" or "deleting".
  Result<std::vector<QuarantineItem>> quarantine_items_under_way(std::string_view what);
  /// What once was in quarantine and came back.
  Result<std::vector<QuarantineItem>> restored_quarantine_items();
  /// Takes back that an item was restored, in the threat log too.
  Result<> return_to_quarantine(std::string_view id);
  /// Takes back that a file went into quarantine: its detection is an open report again.
  Result<> take_back_quarantine(std::string_view id);
  /// The same, and its detection is forgotten too.
  Result<> forget_quarantine(std::string_view id);
  /// Whether the file that somebody found here then is in quarantine, or on its way back: taken since, with
  /// nothing in its place.
  bool has_taken(const std::string& path, std::string_view found_at);

  // usage.cpp: how the computer was used. Both days are included, the last hour is not.
  Result<std::map<std::string, AppInfo>> usage_apps();
  Result<std::vector<PeriodRow>> usage_days(std::string_view from, std::string_view to);
  Result<std::vector<PeriodRow>> usage_hours(int64_t from, int64_t to);
  Result<std::vector<AppRow>> usage_app_days(std::string_view from, std::string_view to);
  Result<bool> usage_has_data();
  Result<std::optional<int64_t>> usage_since();
  Result<> usage_set_since(std::optional<int64_t> since);
  /// The first day from `from` on with any traffic.
  Result<std::optional<std::string>> usage_internet_from(std::string_view from);
  /// All of it or nothing.
  Result<> usage_delete_all();

  // update_history.cpp
  Result<> insert_update_history(std::string_view update_type, std::string_view version,
                                 std::string_view description, std::string_view status);
  /// Newest first.
  Result<std::vector<UpdateHistoryEntry>> get_update_history(uint32_t limit);

 private:
  using Connection = Locked<Sqlite>::Held;

  Database(files_apart::File guard, Sqlite writer, Sqlite first_reader, Sqlite second_reader);

  /// The one connection that changes the file. It refuses after a task failed while holding it, and it can't
  /// be taken twice by one thread: inner functions take it as an argument.
  Result<Connection> conn();
  /// A connection for plain reads, which never wait for a write. It refuses every change.
  Connection read();

  // exclusions.cpp
  /// Reads the table and puts the new set in place in one hold of the writer, so that of two changes at once
  /// the older rows never come last.
  Result<> load_exclusions(Sqlite& writer);

  // threat_log.cpp
  /// The writer, for a change of the threat log: what waits is written first, since the last row of a file
  /// tells what became of it.
  Result<Connection> threat_log();
  Result<> write_threat(Sqlite& writer, const UnwrittenThreat& row);

  // unwritten_threats.cpp
  void keep_unwritten(UnwrittenThreat row, const AppError& why);
  Result<> write_unwritten(Sqlite& writer);
  /// Nothing when none is wanted.
  std::shared_ptr<const UnwrittenThreat> last_unwritten(
      const std::function<bool(const UnwrittenThreat&)>& wanted);

  // quarantine_items.cpp
  static bool took_from(Sqlite& connection, std::string_view path, std::string_view since);

  // schema.cpp
  static Result<> run_migrations(Sqlite& writer);
  // cleanups.cpp
  static Result<> clean_up_after_earlier_versions(Sqlite& writer);

  /// Keeps other processes out, also after this one has read the file elsewhere.
  files_apart::File guard_;
  Locked<Sqlite> writer_;
  std::array<Locked<Sqlite>, 2> readers_;
  /// These two locks may be taken while a connection is held, and no others.
  Newest<ExclusionSet> exclusions_;
  Locked<std::vector<std::shared_ptr<const UnwrittenThreat>>> unwritten_;
  WakeUp refused_;
  WakeUp alert_signal_;
};

}  // namespace db
