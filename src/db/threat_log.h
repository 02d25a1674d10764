#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"

namespace db {

/// What became of a detection. These are texts, since the log keeps a row with a word that nobody here knows.
/// SQL statements write them out.
namespace actions {
/// Left where it was found, for the person to decide on.
inline constexpr std::string_view kReported = "reported";
inline constexpr std::string_view kQuarantined = "quarantined";
/// An alert about behaviour: there is no file to decide on.
inline constexpr std::string_view kAlerted = "alerted";
inline constexpr std::string_view kRestored = "restored";
/// Marked safe by the person, or excluded since.
inline constexpr std::string_view kAllowed = "allowed";
/// Checked again and found clean.
inline constexpr std::string_view kCleared = "cleared";
inline constexpr std::string_view kBlockedByWindows = "blocked_by_windows";
}  // namespace actions

/// One detection, and what became of it.
struct ThreatLogEntry {
  std::string id;
  std::string name;
  std::string path;
  std::string severity;
  std::string threat_type;
  std::string detected_at;
  /// One of `actions`.
  std::string action;
  /// Who found it: "scan:quick", "realtime", "usb"; nothing for alerts about behaviour.
  std::optional<std::string> source;
  /// Another account may have put the file there, and any number of them.
  bool of_others = false;

  static constexpr auto fields = record::fields(
      record::field("id", &ThreatLogEntry::id), record::field("name", &ThreatLogEntry::name),
      record::field("path", &ThreatLogEntry::path), record::field("severity", &ThreatLogEntry::severity),
      record::field("threat_type", &ThreatLogEntry::threat_type),
      record::field("detected_at", &ThreatLogEntry::detected_at),
      record::field("action", &ThreatLogEntry::action), record::field("source", &ThreatLogEntry::source),
      record::left_out("of_others", &ThreatLogEntry::of_others));
};

/// The person's own first, however many others there are, and the newest first among each.
bool comes_before(const ThreatLogEntry& one, const ThreatLogEntry& other);

/// A report that waits for a decision.
struct OpenReport : ThreatLogEntry {
  /// The content that was found; nothing when only monitors have reported it.
  std::optional<std::string> sha256;
};

class Row;
/// What a query selects of the table threat_log, and the entry that such a row makes; nothing when it can't
/// be read.
inline constexpr std::string_view kEntryColumns =
    "id, name, path, severity, threat_type, detected_at, COALESCE(action_taken, 'reported'), source, "
    "of_others";
std::optional<ThreatLogEntry> read_entry(const Row& row);

/// Which rows of the threat log a reader wants. Findings are one row for each file that was found, and
/// Reports those among them that nobody has settled; the person's own come first. Alerts are those about
/// behaviour. Settled leaves out files on their way into quarantine, which may still stay where they are;
/// what was written last comes first.
enum class ThreatFilter { Everything, NotPrivacy, Findings, Reports, Alerts, Settled };

}  // namespace db
