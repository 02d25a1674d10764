/*
 * Turns findings into the text of one desktop notification and decides which findings deserve one.
 * notice_of() picks the finding or the count to speak of, tell() words a single finding, and
 * name_of() and kind_of() supply its parts. Nothing here keeps state, and notice_of() doesn't ask
 * worth_telling() itself, so callers have to filter first.
 */
#include "alerts/finding_notices.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>

#include "base/shown_name.h"
#include "base/text.h"
#include "db/findings.h"

namespace alerts {

namespace {

// A path that ends in a slash has no last part, so the whole of it is used: "/srv/data/" stays
// whole, where "/srv/data" gives "data".
std::string name_of(const std::string& path) {
  const std::string name = std::filesystem::path(path).filename();
  return text::shown_name(name.empty() ? path : name);
}

std::string_view kind_of(const db::ThreatLogEntry& finding) {
  const std::string name = text::ascii_lower(finding.name);
  // The prefix decides before is_known_threat() is asked, so "PUA.Tool" is an unwanted program
  // even when it is a known threat.
  if (name.starts_with("pua") || name.starts_with("pup")) return "an unwanted program";
  return db::is_known_threat(finding) ? "a dangerous file" : "a suspicious file";
}

std::string tell(const db::ThreatLogEntry& finding) {
  const std::string name = name_of(finding.path);
  // Ransomware that was quarantined is no attack by this test and falls through to the last
  // sentence, which says where it went.
  if (is_attack(finding))
    return fmt::format("Many files changed at once in {}, as ransomware does. Click to see it.", name);
  if (finding.threat_type == "Suspicious Process")
    return fmt::format("An attack tool is running: {}. Click to see it.", name);
  return fmt::format("{} is {}. {}", name, kind_of(finding),
                     finding.action == db::actions::kQuarantined
                         ? "Quelvane moved it to quarantine."
                         : "Click to see it and decide what to do with it.");
}

}  // namespace

bool worth_telling(const db::ThreatLogEntry& finding) {
  return !text::same_ignoring_case(finding.threat_type, "privacy") && finding.action != db::actions::kAllowed;
}

bool is_attack(const db::ThreatLogEntry& finding) {
  return finding.action == db::actions::kAlerted &&
         text::same_ignoring_case(finding.threat_type, "ransomware");
}

shell::Notification notice_of(const std::vector<db::ThreatLogEntry>& findings) {
  const auto attack = std::ranges::find_if(findings, is_attack);
  // The call with one finding skips both branches for several, so it goes no deeper. Of several
  // attacks the first in the list is told.
  if (findings.size() > 1 && attack != findings.end()) return notice_of({*attack});
  if (findings.size() > 1) {
    return {.title = fmt::format("{} threats found — Quelvane", findings.size()),
            .body = "Click to see what was found and what was done.",
            .page = "/quarantine"};
  }
  const db::ThreatLogEntry& finding = findings.front();
  const std::string page = "/threat/" + finding.id;
  if (finding.action != db::actions::kBlockedByWindows)
    return {.title = "Threat found — Quelvane", .body = tell(finding), .page = page};
  return {.title = "Windows blocked a threat — Quelvane",
          .body = fmt::format("{}: Windows Security or another antivirus stopped it before Quelvane read it. "
                              "Windows Security shows what it did.",
                              name_of(finding.path)),
          .page = page};
}

}  // namespace alerts
