/*
 * Plain records that carry the state of protection, the running scan, the history and the totals,
 * with no logic beyond their defaults. ModuleStatus and FindingSummary are parts of
 * ProtectionStatus, and ThreatInfo is part of both ScanProgress and ScanResult. The live scan is
 * kept in state::ScanState, which ScanProgress mirrors without the means to stop it. Verdict and
 * ScanStatus have names() tables for their texts; other states are plain strings, whose spelling
 * the compiler can't check.
 */
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/record.h"
#include "state/finding_summary.h"

/// The records that pages receive. Their keys are the field names, written in the order of the field lists.
namespace types {

struct ModuleStatus {
  std::string id;
  std::string name;
  // The switch alone. What the module really does is in `status`, and the two can differ, for
  // example when something keeps a module from working.
  bool enabled = false;
  /// "active", "inactive", "error" or "unavailable"
  std::string status;
  std::optional<std::string> note;

  static constexpr auto fields = record::fields(
      record::field("id", &ModuleStatus::id), record::field("name", &ModuleStatus::name),
      record::field("enabled", &ModuleStatus::enabled), record::field("status", &ModuleStatus::status),
      record::left_out("note", &ModuleStatus::note));
};

struct ProtectionStatus {
  /// "protected", "partial", "at-risk", "disabled", "attention" or "threats"; "unknown" when all modules are
  /// active and nobody could read what was found
  std::string overall_status;
  // From 0 to 100, as ProtectionState::security_score_from counts it: modules with the status
  // "unavailable" don't lower it, and it is 0 when there are no others.
  uint32_t security_score = 0;
  uint32_t unresolved_threats = 0;
  // Empty means that no counts could be had, which is not the same as counts of zero.
  std::optional<FindingSummary> findings;
  bool real_time_protection = false;
  bool runs_in_app = false;
  std::string definition_version;
  std::string last_definition_update;
  // Optional for the same reason: a number that isn't known must not look like 0.
  std::optional<uint64_t> known_threats;
  std::vector<ModuleStatus> modules;
  std::vector<std::string> blocked_folders;

  // Written by hand: a member that is missing here still compiles but is no part of the record,
  // and moving a line changes the order in which pages get the keys.
  static constexpr auto fields =
      record::fields(record::field("overall_status", &ProtectionStatus::overall_status),
                     record::field("security_score", &ProtectionStatus::security_score),
                     record::field("unresolved_threats", &ProtectionStatus::unresolved_threats),
                     record::field("findings", &ProtectionStatus::findings),
                     record::field("real_time_protection", &ProtectionStatus::real_time_protection),
                     record::field("runs_in_app", &ProtectionStatus::runs_in_app),
                     record::field("definition_version", &ProtectionStatus::definition_version),
                     record::field("last_definition_update", &ProtectionStatus::last_definition_update),
                     record::field("known_threats", &ProtectionStatus::known_threats),
                     record::field("modules", &ProtectionStatus::modules),
                     record::field("blocked_folders", &ProtectionStatus::blocked_folders));
};

/// What the scan engine thinks of one file.
enum class Verdict { Clean, Suspicious, Malicious };
// These texts begin with a capital, while ThreatInfo::verdict holds "malicious" or "suspicious" in
// small letters, so one can't be compared with the other as it stands.
constexpr std::array<std::pair<Verdict, std::string_view>, 3> names(Verdict) {
  return {
      {{Verdict::Clean, "Clean"}, {Verdict::Suspicious, "Suspicious"}, {Verdict::Malicious, "Malicious"}}};
}

/// One detection.
struct ThreatInfo {
  // ScanProgress refers to single detections by this id in quarantined_ids and reviewable_ids.
  std::string id;
  std::string name;
  /// Byte for byte, also when that is no valid text.
  std::string path;
  std::string severity;
  std::string threat_type;
  std::string detected_at;
  /// "malicious" or "suspicious"
  std::string verdict;

  static constexpr auto fields = record::fields(
      record::field("id", &ThreatInfo::id), record::field("name", &ThreatInfo::name),
      record::field("path", &ThreatInfo::path), record::field("severity", &ThreatInfo::severity),
      record::field("threat_type", &ThreatInfo::threat_type),
      record::field("detected_at", &ThreatInfo::detected_at), record::field("verdict", &ThreatInfo::verdict));
};

// ScanState moves between these: pause() leads from Scanning to Paused and resume() back again,
// and both count as under way. end() leads to Cancelled, except once just the cloud service's last
// answers are missing; then the scan still completes.
enum class ScanStatus { Idle, Scanning, Paused, Completed, Cancelled };
// The size has to follow the enum. One entry too few would leave a pair of Idle and an empty text
// at the end, without an error.
constexpr std::array<std::pair<ScanStatus, std::string_view>, 5> names(ScanStatus) {
  return {{{ScanStatus::Idle, "idle"},
           {ScanStatus::Scanning, "scanning"},
           {ScanStatus::Paused, "paused"},
           {ScanStatus::Completed, "completed"},
           {ScanStatus::Cancelled, "cancelled"}}};
}

/// The current or last scan.
struct ScanProgress {
  uint64_t duration = 0;
  // Idle until a first scan begins; after a scan its end state stays here along with its figures.
  ScanStatus status = ScanStatus::Idle;
  std::string scan_type;
  double progress = 0;
  uint64_t files_scanned = 0;
  std::string current_file;
  // ScanState has no such count, just the list of threats, so whoever fills this record has to
  // work it out and keep it in step with `threats`.
  uint32_t threats_found = 0;
  std::vector<ThreatInfo> threats;
  // ScanState keeps these in an unordered set, so their order means nothing unless whoever copies
  // them sorts them.
  std::vector<std::string> quarantined_ids;
  // The ids alone. ScanState maps each to a whole types::Detection, whose hash and file path are
  // not in this record, so a decision that comes back with an id has to be looked up there.
  std::vector<std::string> reviewable_ids;
  uint64_t cloud_unchecked = 0;
  uint64_t not_checked = 0;
  uint64_t unchanged = 0;
  uint64_t skipped_folders = 0;
  /// Once every file was looked at: about how many the cloud service's answer is still missing.
  uint64_t cloud_left = 0;

  // Has to be kept in step with the members above by hand, `cloud_left` at the end included.
  static constexpr auto fields = record::fields(
      record::or_default("duration", &ScanProgress::duration), record::field("status", &ScanProgress::status),
      record::field("scan_type", &ScanProgress::scan_type),
      record::field("progress", &ScanProgress::progress),
      record::field("files_scanned", &ScanProgress::files_scanned),
      record::field("current_file", &ScanProgress::current_file),
      record::field("threats_found", &ScanProgress::threats_found),
      record::field("threats", &ScanProgress::threats),
      record::field("quarantined_ids", &ScanProgress::quarantined_ids),
      record::field("reviewable_ids", &ScanProgress::reviewable_ids),
      record::field("cloud_unchecked", &ScanProgress::cloud_unchecked),
      record::field("not_checked", &ScanProgress::not_checked),
      record::or_default("unchanged", &ScanProgress::unchanged),
      record::or_default("skipped_folders", &ScanProgress::skipped_folders),
      record::or_default("cloud_left", &ScanProgress::cloud_left));
};

/// One scan of the history.
struct ScanHistoryEntry {
  std::string scan_type;
  std::string started_at;
  std::string completed_at;
  uint64_t files_scanned = 0;
  // The number alone; an entry doesn't carry the detections themselves, as ScanResult does.
  uint32_t threats_found = 0;
  uint64_t duration = 0;
  uint64_t not_checked = 0;
  uint64_t unchanged = 0;
  uint64_t skipped_folders = 0;
  // Free text and not a ScanStatus, so a misspelt value would go unnoticed by the compiler. Empty
  // unless it is set.
  std::string status;

  static constexpr auto fields =
      record::fields(record::field("scan_type", &ScanHistoryEntry::scan_type),
                     record::field("started_at", &ScanHistoryEntry::started_at),
                     record::field("completed_at", &ScanHistoryEntry::completed_at),
                     record::field("files_scanned", &ScanHistoryEntry::files_scanned),
                     record::field("threats_found", &ScanHistoryEntry::threats_found),
                     record::field("duration", &ScanHistoryEntry::duration),
                     record::or_default("not_checked", &ScanHistoryEntry::not_checked),
                     record::or_default("unchanged", &ScanHistoryEntry::unchanged),
                     record::or_default("skipped_folders", &ScanHistoryEntry::skipped_folders),
                     record::or_default("status", &ScanHistoryEntry::status));
};

/// A finished scan, as the history keeps it.
struct ScanResult {
  // Unlike its neighbours, this type has no field list, so it can't be written or read as a record
  // the way they are.
  std::string scan_type;
  std::string started_at;
  std::string completed_at;
  // There is no separate count here: the number of threats is the size of this list.
  std::vector<ThreatInfo> threats;
  uint64_t files_scanned = 0;
  // Whole seconds, so a scan shorter than one second can show as 0.
  uint64_t duration_secs = 0;
  uint64_t not_checked = 0;
  uint64_t unchanged = 0;
  uint64_t skipped_folders = 0;
};

/// The program's running totals.
struct AppStats {
  // The totals start at 0 in a new object. state::AppState holds the shared one in a Locked, so
  // changes to it go through that lock.
  uint64_t threats_blocked = 0;
  uint64_t malware_detected = 0;
  uint64_t scans_completed = 0;
  uint64_t files_monitored = 0;

  static constexpr auto fields =
      record::fields(record::field("threats_blocked", &AppStats::threats_blocked),
                     record::field("malware_detected", &AppStats::malware_detected),
                     record::field("scans_completed", &AppStats::scans_completed),
                     record::field("files_monitored", &AppStats::files_monitored));
};

}  // namespace types
