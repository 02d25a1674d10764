/*
 * Turns threat log rows into findings with a state, and works out which of them still ask for a
 * person's attention. For open reports the state depends on the disk as it is now: the file is
 * looked up and its times are compared with the time of detection. The other states come from the
 * logged action alone. The summary puts both together with the ids already reviewed and those
 * waiting in the console.
 */
#include "db/findings.h"

#include <algorithm>
#include <cerrno>

#include "base/keep_last.h"
#include "base/text.h"
#include "db/activity.h"
#include "db/database.h"
#include "platform/answering.h"
#include "platform/file_times.h"
#include "state/types.h"

namespace db {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kReviewed = "reviewed_detections";
constexpr uint32_t kMostFindings = 10'000;

bool is_activity_alert(const ThreatLogEntry& row) {
  return row.action == actions::kAlerted && is_activity_type(row.threat_type);
}

// Only a reported row leads to a look at the disk, which may take a second or more. An action not
// listed here gives no state, and findings() then leaves the row out.
std::optional<FindingState> state_of(const ThreatLogEntry& row) {
  if (row.action == actions::kReported) {
    return found_file_there(row.path, row.detected_at) ? FindingState::NeedsAction : FindingState::Gone;
  }
  if (row.action == actions::kQuarantined) return FindingState::Quarantined;
  if (row.action == actions::kAllowed) return FindingState::MarkedSafe;
  if (row.action == actions::kRestored) return FindingState::Restored;
  if (row.action == actions::kCleared) return FindingState::Cleared;
  if (row.action == actions::kBlockedByWindows) return FindingState::BlockedByWindows;
  return std::nullopt;
}

}  // namespace

std::string review_key(std::string_view id) {
  constexpr std::size_t kLongest = 56;
  const auto continues_character = [&](std::size_t at) { return (id[at] & 0xC0) == 0x80; };
  // An id of up to 56 bytes is its own key; one of 60 plain letters loses its last 4. Where the
  // cut would fall inside a UTF-8 character, the id stays whole. The length is tested first, so
  // that the byte at 56 exists.
  return std::string(id.size() > kLongest && !continues_character(kLongest) ? id.substr(0, kLongest) : id);
}

bool Reviews::waiting_in_console(std::string_view id) const {
  return !waiting.empty() && waiting.contains(review_key(id));
}

Result<files::Facts> look_at_found(const std::string& path) {
  using Facts = Result<files::Facts>;
  return platform::look_anywhere<Facts>(
             path, [path](auto) { return files::facts(path); }, {}, 1s)
      .value_or(error::io(ETIMEDOUT));
}

bool found_file_there(const std::string& path, std::string_view detected_at) {
  const auto facts = look_at_found(path);
  // Only an error that means the file is gone counts as its absence. Other errors leave the
  // finding open, rather than settling it on a guess.
  if (!facts.ok()) return !files::is_gone(facts.error());
  return facts->is_regular && !written_after_found(facts->modified, detected_at, times::now());
}

bool is_as_reported(const OpenReport& report, std::string_view sha256) {
  // The digest decides when the report has one; otherwise the file's presence and write time have
  // to do.
  return report.sha256 ? *report.sha256 == sha256 : found_file_there(report.path, report.detected_at);
}

bool written_after_found(times::Time modified, std::string_view detected_at, times::Time now) {
  // The finding's own write, or a copy that was finishing, is no change; nor is the time of a wrong clock.
  constexpr auto kTolerance = 120s;
  const auto found = times::parse_rfc3339(detected_at);
  // For a file found at 12:00:00, a write at 12:02:00 is still within the tolerance and one at
  // 12:02:01 is a change. A time more than two minutes ahead of now is ignored, and so is a
  // detection time that can't be parsed.
  return found && modified > *found + kTolerance && modified <= now + kTolerance;
}

bool created_after_found(const std::filesystem::path& file, std::string_view detected_at) {
  const auto created = platform::look_anywhere<std::optional<times::Time>>(
                           file, [file](auto) { return platform::created(file); }, {}, 1s)
                           .value_or(std::nullopt);
  const auto found = times::parse_rfc3339(detected_at);
  // Unlike written_after_found(), this allows no tolerance. An unknown creation time or an
  // unreadable detection time gives false.
  return created && found && *created > *found && *created <= times::now();
}

// The guesses are matched at the start of the lowercased name, "suspicious" anywhere in it.
// Severity is compared as written, and any value but "low" and "medium" passes.
bool is_known_threat(const ThreatLogEntry& row) {
  const std::string name = text::ascii_lower(row.name);
  for (const std::string_view guess : {"yara.", "heuristic.", "ai.", "pua", "pup"}) {
    if (name.starts_with(guess)) return false;
  }
  return name.find("suspicious") == std::string::npos && row.severity != "low" && row.severity != "medium";
}

std::optional<std::string> needs_review(const ThreatLogEntry& row, bool gone, const Reviews& reviews,
                                        std::optional<times::Time> last_full_scan, times::Time now) {
  if (reviews.reviewed.contains(row.id)) return std::nullopt;
  // Stands before the age test on purpose: an alert that the console waits for keeps asking after
  // the seven days are over. Only a review recorded here silences it.
  if (is_activity_alert(row) && reviews.waiting_in_console(row.id)) return "alert";
  const auto detected = times::parse_rfc3339(row.detected_at);
  if (!detected || *detected < now - kWorthALook) return std::nullopt;
  if (is_activity_alert(row)) return "alert";
  // A full scan at or after the detection settles the matter, so a vanished file then needs no
  // check.
  const bool scanned_since = last_full_scan && *last_full_scan >= *detected;
  if (gone && row.action == actions::kReported && is_known_threat(row) && !scanned_since) return "check";
  return std::nullopt;
}

Attention attention(const std::vector<ThreatLogEntry>& rows, const std::vector<Finding>& findings,
                    const Reviews& reviews, std::optional<times::Time> last_full_scan, times::Time now) {
  Attention found;
  for (const ThreatLogEntry& row : rows) {
    // Rows are counted for alerts only and findings for checks only, so an alert that appears in
    // both lists isn't counted twice.
    if (needs_review(row, false, reviews, last_full_scan, now) == "alert") ++found.alerts;
  }
  for (const Finding& finding : findings) {
    const bool gone = finding.state == FindingState::Gone;
    if (needs_review(finding.entry, gone, reviews, last_full_scan, now) == "check") ++found.checks;
  }
  return found;
}

Result<std::vector<Finding>> Database::findings(const std::function<bool(const ThreatLogEntry&)>& wanted) {
  // Reports are read apart: neither they nor what is settled push the other off.
  std::vector<ThreatLogEntry> rows = TRY(threat_log_rows(ThreatFilter::Reports, kMostFindings));
  std::unordered_set<std::string> reported;
  for (const ThreatLogEntry& row : rows) reported.insert(row.path);
  // Leaves room for the reports in case this list holds them too: with 300 reports, 10,300 rows
  // are read, and 10,000 others still fit.
  const auto both = static_cast<uint32_t>(kMostFindings + rows.size());
  for (ThreatLogEntry& row : TRY(threat_log_rows(ThreatFilter::Findings, both))) {
    // An open report outweighs settled rows for the same path.
    if (!reported.contains(row.path)) rows.push_back(std::move(row));
  }
  std::ranges::stable_sort(rows, comes_before);

  std::vector<Finding> findings;
  for (ThreatLogEntry& row : rows) {
    // The filter runs before state_of(), which spares a look at the disk for rows nobody wants.
    if (wanted && !wanted(row)) continue;
    if (const auto state = state_of(row)) findings.push_back({std::move(row), *state});
  }
  return findings;
}

Result<std::vector<ThreatLogEntry>> Database::unresolved_findings() {
  std::vector<ThreatLogEntry> reports = TRY(threat_log_rows(ThreatFilter::Reports, kMostFindings));
  // The same test as in state_of(), so what remains are the reports that would be in NeedsAction.
  std::erase_if(reports, [](const auto& row) { return !found_file_there(row.path, row.detected_at); });
  return reports;
}

Result<types::FindingSummary> Database::finding_summary() {
  const std::vector<Finding> all = TRY(findings());
  const auto count = [&](FindingState state) {
    return static_cast<uint32_t>(std::count_if(
        all.begin(), all.end(), [&](const Finding& finding) { return finding.state == state; }));
  };

  const Reviews reviews(TRY(reviewed_ids()), TRY(console_waiting()));
  // However much was found since.
  const auto alerts = TRY(threat_log_rows(ThreatFilter::Alerts, kMostAlerts));
  const Attention asked = attention(alerts, all, reviews, last_full_scan(), times::now());

  // Each finding has exactly one state, so the seven state counts add up to the total. Alerts and
  // checks are counted on top of that.
  return types::FindingSummary{.total = static_cast<uint32_t>(all.size()),
                               .quarantined = count(FindingState::Quarantined),
                               .needs_action = count(FindingState::NeedsAction),
                               .marked_safe = count(FindingState::MarkedSafe),
                               .restored = count(FindingState::Restored),
                               .gone = count(FindingState::Gone),
                               .cleared = count(FindingState::Cleared),
                               .blocked_by_windows = count(FindingState::BlockedByWindows),
                               .alerts_to_review = asked.alerts,
                               .to_check = asked.checks};
}

Result<std::unordered_set<std::string>> Database::reviewed_ids() {
  const auto ids = TRY(get_list<std::string>(kReviewed));
  return std::unordered_set<std::string>(ids.begin(), ids.end());
}

Result<> Database::add_reviewed(std::string_view id) {
  return change_list<std::string>(kReviewed, [&](std::vector<std::string>& ids) {
    // An id already in the list keeps its place. The order matters, because the oldest ids are
    // dropped once there are more than kMostAlerts.
    if (std::find(ids.begin(), ids.end(), id) == ids.end()) ids.emplace_back(id);
    keep_last(ids, kMostAlerts);
  });
}

Result<bool> Database::mark_reviewed(std::string_view id) {
  const auto row = TRY(find_detection(id));
  // Accepts just the kinds of row that needs_review() can ask about, but tests neither age nor
  // whether the file is gone. An unknown id gives false, and nothing is stored.
  const bool reviewable =
      row && (is_activity_alert(*row) || (row->action == actions::kReported && is_known_threat(*row)));
  if (reviewable) TRY(add_reviewed(id));
  return reviewable;
}

}  // namespace db
