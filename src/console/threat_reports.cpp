#include "console/threat_reports.h"

#include <algorithm>
#include <iterator>

#include "base/keep_last.h"
#include "base/text.h"
#include "console/file_ref.h"
#include "fleet/settings.h"

namespace console {

namespace {

using db::FindingState;
using db::ThreatLogEntry;
using fleet::settings::kThreatsSent;

/// How many of the newest threats a report is chosen from.
constexpr uint32_t kNewest = 10'000;

/// When it was found, if that was in the time that the console may hear of.
std::optional<times::Time> found_since(const ThreatLogEntry& entry, times::Time since) {
  const auto found = times::parse_rfc3339(entry.detected_at);
  return found && *found >= since ? found : std::nullopt;
}

ThreatReport threat_report(const ThreatLogEntry& entry, times::Time found) {
  const bool is_behaviour = entry.action == db::actions::kAlerted;
  const bool is_quarantined = entry.action == db::actions::kQuarantined;
  return {.ref = is_behaviour ? db::review_key(entry.id) : file_ref(entry.name, entry.path),
          .name = text::cut(entry.name, 160),
          .path = text::cut(entry.path, 500),
          .severity = severity(entry.severity),
          .action = std::string(is_quarantined ? db::actions::kQuarantined : db::actions::kReported),
          .kind = is_behaviour ? "behaviour" : "file",
          .detected_at = times::rfc3339(found)};
}

}  // namespace

std::optional<std::string> severity(std::string_view written) {
  const std::string word = text::lower(text::trim(written));
  for (const std::string_view known : {"low", "medium", "high", "critical"}) {
    if (word == known) return word;
  }
  return std::nullopt;
}

std::vector<ThreatReport> threats_for_report(db::Database& store, times::Time since,
                                             const std::unordered_set<std::string>& sent) {
  constexpr std::size_t kMost = 50;
  std::vector<ThreatReport> threats, known;
  auto entries = store.threat_log_rows(db::ThreatFilter::NotPrivacy, kNewest).value_or({});
  std::ranges::stable_sort(entries, db::comes_before);
  for (const ThreatLogEntry& entry : entries) {
    const auto found = found_since(entry, since);
    if (!found || entry.action == db::actions::kBlockedByWindows) continue;
    ThreatReport threat = threat_report(entry, *found);
    (sent.contains(sent_key(threat)) ? known : threats).push_back(std::move(threat));
  }
  // However many files wait, an alert is told at once.
  std::ranges::stable_partition(threats,
                                [](const ThreatReport& threat) { return threat.kind == "behaviour"; });
  std::ranges::move(known, std::back_inserter(threats));
  if (threats.size() > kMost) threats.resize(kMost);
  return threats;
}

Result<std::vector<FileStateReport>> file_states(db::Database& store, times::Time since,
                                                 const std::unordered_set<std::string>& sent) {
  constexpr std::size_t kMost = 500;
  std::vector<FileStateReport> states;
  std::unordered_set<std::string> refs;
  for (const db::Finding& finding : TRY(store.findings())) {
    const std::string& ref = *refs.insert(file_ref(finding.entry.name, finding.entry.path)).first;
    if (states.size() == kMost || finding.state == FindingState::BlockedByWindows) continue;
    if (found_since(finding.entry, since)) states.push_back({ref, finding.state});
  }
  // Another file may have come in the place of one that is in quarantine.
  std::unordered_set<std::string> in_quarantine;
  for (const ThreatLogEntry& entry : TRY(store.threat_log_rows(db::ThreatFilter::NotPrivacy, kNewest)))
    if (entry.action == db::actions::kQuarantined) in_quarantine.insert(file_ref(entry.name, entry.path));
  // A report that followed its file to another name would wait in the console for ever under the old one.
  for (const std::string& key : sent) {
    const std::string ref = key.substr(key.find(':') + 1);
    if (states.size() < kMost && is_file_ref(ref) && !refs.contains(ref))
      states.push_back({ref, in_quarantine.contains(ref) ? FindingState::Quarantined : FindingState::Gone});
  }
  return states;
}

std::string sent_key(const ThreatReport& threat) { return threat.action + ":" + threat.ref; }

std::unordered_set<std::string> threats_sent(db::Database& store) {
  const auto keys = store.get_list<std::string>(kThreatsSent).value_or({});
  return {keys.begin(), keys.end()};
}

Result<> remember_threats_sent(db::SettingsInHand& settings, const std::vector<ThreatReport>& sent) {
  // Each threat as it was reported, and its end. One that is forgotten while it waits is told again, before
  // others were told at all.
  constexpr std::size_t kMost = 2 * kNewest;
  return settings.change_list<std::string>(kThreatsSent, [&](std::vector<std::string>& keys) {
    std::unordered_set<std::string> known(keys.begin(), keys.end());
    for (const ThreatReport& threat : sent) {
      if (known.insert(sent_key(threat)).second) keys.push_back(sent_key(threat));
    }
    keep_last(keys, kMost);
  });
}

}  // namespace console
