#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"

namespace db {

/// One detection, and what became of it.
struct ThreatLogEntry {
  std::string id;
  std::string name;
  std::string path;
  std::string severity;
  std::string threat_type;
  std::string detected_at;
  /// "reported", "quarantined", "alerted", "restored", "allowed", "cleared" or "blocked_by_windows"
  std::string action;
  /// Who found it: "scan:quick", "realtime", "usb"; nothing for alerts about behaviour.
  std::optional<std::string> source;

  static constexpr auto fields = record::fields(
      record::field("id", &ThreatLogEntry::id), record::field("name", &ThreatLogEntry::name),
      record::field("path", &ThreatLogEntry::path), record::field("severity", &ThreatLogEntry::severity),
      record::field("threat_type", &ThreatLogEntry::threat_type),
      record::field("detected_at", &ThreatLogEntry::detected_at),
      record::field("action", &ThreatLogEntry::action), record::field("source", &ThreatLogEntry::source));
};

class Row;
/// What a query selects of the table threat_log, and the entry that such a row makes; nothing when it can't
/// be read.
inline constexpr std::string_view kEntryColumns =
    "id, name, path, severity, threat_type, detected_at, COALESCE(action_taken, 'reported'), source";
std::optional<ThreatLogEntry> read_entry(const Row& row);

/// Which rows of the threat log a reader wants. Findings are one row for each file that was found. Settled
/// leaves out files on their way into quarantine: they may still stay where they are.
enum class ThreatFilter { Everything, NotPrivacy, Findings, Settled };

}  // namespace db
