#pragma once

#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "db/database.h"
#include "db/findings.h"

/// What was found on this computer since it joined, as its company's console hears of it.
namespace console {

struct ThreatReport {
  /// A file's file_ref(); for an alert about behaviour its db::review_key().
  std::string ref;
  std::string name;
  std::string path;
  /// "low", "medium", "high" or "critical"
  std::optional<std::string> severity;
  /// "quarantined" or "reported"
  std::string action;
  /// "behaviour" or "file"
  std::string kind;
  std::string detected_at;

  static constexpr auto fields = record::fields(
      record::field("ref", &ThreatReport::ref), record::field("name", &ThreatReport::name),
      record::field("path", &ThreatReport::path), record::field("severity", &ThreatReport::severity),
      record::field("action", &ThreatReport::action), record::field("kind", &ThreatReport::kind),
      record::field("detected_at", &ThreatReport::detected_at));
};

/// What became of a found file.
struct FileStateReport {
  std::string ref;
  db::FindingState state = db::FindingState::NeedsAction;

  static constexpr auto fields = record::fields(record::field("ref", &FileStateReport::ref),
                                                record::field("state", &FileStateReport::state));
};

/// The console's word for a severity, whatever its case and the blanks around it; nothing for another text.
std::optional<std::string> severity(std::string_view written);

/// The newest threats since then, at most 50: first those that the console doesn't know, or not with what
/// became of them, and of these the alerts. `sent` has the sent_key() of all it knows.
std::vector<ThreatReport> threats_for_report(db::Database& store, times::Time since,
                                             const std::unordered_set<std::string>& sent);
/// The newest 500 files found since then, and while there is room, those that the console knows by a name
/// that they have no more. Fails only when the store does.
Result<std::vector<FileStateReport>> file_states(db::Database& store, times::Time since,
                                                 const std::unordered_set<std::string>& sent);

/// A threat counts as new again when something else has become of it.
std::string sent_key(const ThreatReport& threat);
/// All that the console acknowledged; none when the store can't tell, so that they are told again.
std::unordered_set<std::string> threats_sent(db::Database& store);
Result<> remember_threats_sent(db::SettingsInHand& settings, const std::vector<ThreatReport>& sent);

}  // namespace console
