#include "alerts/notifier.h"

#include <algorithm>

#include "alerts/finding_notices.h"
#include "base/keep_last.h"
#include "base/logging.h"
#include "base/shown_name.h"
#include "base/text.h"
#include "db/mending.h"
#include "findings/detections.h"
#include "fleet/console_changes.h"

namespace alerts {

using namespace std::chrono_literals;
using db::ThreatLogEntry;
using fleet::ConsoleChange;

namespace {

/// The changes behind the one that was told last. Where that is no longer listed, their times decide.
std::vector<ConsoleChange> behind(const std::vector<ConsoleChange>& changes, const std::string& told) {
  const auto last = std::ranges::find(changes.rbegin(), changes.rend(), told, &ConsoleChange::at);
  if (last != changes.rend()) return {last.base(), changes.end()};
  std::vector<ConsoleChange> later;
  std::ranges::copy_if(changes, std::back_inserter(later),
                       [&](const auto& change) { return change.at > told; });
  return later;
}

/// Whether the alert of an attack may come by the next look. A blackmailer's note is found before the files
/// around it are known to be encrypted, but they are what people have to hear of first.
bool may_hear_of_attack(const std::vector<ThreatLogEntry>& news, times::Time now) {
  bool has_note = false;
  for (const ThreatLogEntry& finding : news) {
    if (is_attack(finding)) return false;
    if (!text::same_ignoring_case(finding.threat_type, "ransomware")) continue;
    const auto made = times::parse_rfc3339(finding.detected_at);
    if (!made || *made > now || now - *made >= 15s) return false;
    has_note = true;
  }
  return has_note;
}

}  // namespace

Notifier::Notifier(std::shared_ptr<db::Database> store, std::shared_ptr<protection_service::ServiceLink> link,
                   notify::Show show)
    : store_(std::move(store)),
      link_(std::move(link)),
      show_(std::move(show)),
      forwarded_(store_, "alerts_forwarded"),
      console_told_(store_, "console_changes_told"),
      mended_(store_, db::mending::kMended),
      seen_(store_) {}

void Notifier::look(times::Time now) {
  const bool delegated = link_->delegated();
  if (delegated) forward_own_alerts(now);
  tell_console_changes(delegated);
  tell_findings(delegated, now);
  tell_mended_store();
}

void Notifier::tell_mended_store() {
  const auto mended = mended_.recall();
  if (!mended.ok() || mended->value_or("").empty()) return;
  if (show_({.title = "Quelvane repaired its own records",
             .body =
                 "Some were damaged, perhaps by a power cut or a failing disk. You are protected, but a few "
                 "settings, exclusions or past results may be missing. Please look them through.",
             .page = "/settings"}))
    mended_.remember("");
}

void Notifier::forward_own_alerts(times::Time now) {
  constexpr uint32_t kNewest = 100;
  constexpr std::size_t kMostKept = 500;
  const auto stored = forwarded_.recall();
  const auto rows = store_->threat_log_rows(db::ThreatFilter::Alerts, kNewest);
  if (!stored.ok() || !rows.ok()) return;
  auto ids = record::read<std::vector<std::string>>(stored->value_or("")).value_or({});
  const std::size_t before = ids.size();
  for (const ThreatLogEntry& row : *rows) {
    const auto made = times::parse_rfc3339(row.detected_at);
    const bool is_ransomware = text::same_ignoring_case(row.threat_type, "ransomware");
    if (!is_ransomware || !made || *made < now - 7 * 24h || std::ranges::find(ids, row.id) != ids.end())
      continue;
    // One that the service didn't take is sent again by the next look.
    if (link_->call({"record_alert", {{"row", record::to_json(row)}}}).ok()) ids.push_back(row.id);
  }
  if (ids.size() == before) return;
  keep_last(ids, kMostKept);
  forwarded_.remember(record::write(ids));
}

void Notifier::tell_console_changes(bool delegated) {
  const auto changes = delegated ? link_->call<std::vector<ConsoleChange>>({"console_changes"})
                                 : fleet::console_changes(*store_);
  const auto told = console_told_.recall();
  if (!changes.ok() || !told.ok()) return;
  // What stands there at the first look was there before us. The first one after an empty list is news.
  std::string last = told->value_or(changes->empty() ? "" : changes->back().at);
  for (const ConsoleChange& change : behind(*changes, last)) {
    logging::info("Telling the person: {}", change.text);
    if (!show_({.title = "A setting was changed from the console",
                .body = text::shown_name(change.text),
                .page = "/settings"}))
      return;
    last = change.at;
    console_told_.remember(last);
  }
  console_told_.remember(last);
}

Result<std::vector<ThreatLogEntry>> Notifier::newest_findings(bool delegated, times::Time now) {
  for (uint32_t limit = SeenFindings::kLookedAt;; limit += SeenFindings::kLookedAt) {
    auto newest = delegated ? TRY(findings::detections_with_service_ids(*store_, *link_, limit)).entries
                            : TRY(store_->threat_log_rows(db::ThreatFilter::Settled, limit));
    // Where even the last of them is news, there may be more behind it.
    if (newest.size() < limit || TRY(seen_.news_among({newest.back()}, now)).empty()) return newest;
  }
}

void Notifier::tell_findings(bool delegated, times::Time now) {
  const auto newest = newest_findings(delegated, now);
  if (!newest.ok()) return;
  auto news = seen_.news_among(*newest, now);
  if (!news.ok()) return;
  std::erase_if(*news, [](const ThreatLogEntry& finding) { return !worth_telling(finding); });
  // Once, and not for each note: whoever writes one again and again must not silence the rest.
  if (!has_waited_ && may_hear_of_attack(*news, now)) {
    has_waited_ = true;
    return;
  }
  if (!news->empty() && store_->setting_or("notify_threats", "") != "false") {
    const shell::Notification notice = notice_of(*news);
    logging::info("Telling the person: {}", notice.title);
    if (!show_(notice)) return;
  }
  seen_.note(*newest, now);
  has_waited_ = false;
}

}  // namespace alerts
