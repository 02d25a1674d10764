/*
 * Sends the service those unresolved findings that it does not know yet. What it knows comes from
 * the remembered ids, or from the service itself while there is no note. The note is renewed only
 * after every batch got an answer, so a silent service leads to the same findings being sent
 * again.
 */
#include "service_handover/new_findings.h"

#include <unordered_set>

#include "base/logging.h"
#include "db/threat_log.h"
#include "protection_service/batches.h"
#include "service_handover/answers.h"

namespace service_handover {

namespace {

using Ids = std::unordered_set<std::string>;

/// Most came with the move, and somebody may have decided on them since: it must not get them again.
Result<Ids> listed_by(protection_service::Ipc& service) {
  constexpr uint32_t kMost = 10'000;
  const protection_service::Reply reply = TRY(service.ask({"detections", {{"limit", kMost}}}));
  const auto* data = std::get_if<protection_service::Data>(&reply);
  // An empty set here would pass for a service that has nothing, and every finding would be sent.
  if (data == nullptr) return error::config("It does not say what it has.");
  Ids ids;
  for (db::ThreatLogEntry& row : TRY(record::from_json<std::vector<db::ThreatLogEntry>>(data->data)))
    ids.insert(std::move(row.id));
  return ids;
}

Ids read_ids(const std::string& noted) {
  // A note that can't be read counts as empty, so all unresolved findings go out once more.
  const auto ids = record::read<std::vector<std::string>>(noted).value_or({});
  return Ids(ids.begin(), ids.end());
}

}  // namespace

Result<> hand_over_findings(db::Database& store, db::Remembered& known, protection_service::Ipc& service) {
  std::vector<db::ThreatLogEntry> findings = TRY(store.unresolved_findings());
  std::vector<std::string> ids;
  for (const db::ThreatLogEntry& finding : findings) ids.push_back(finding.id);
  const std::optional<std::string> noted = TRY(known.recall());
  const Ids has_already = noted ? read_ids(*noted) : TRY(listed_by(service));
  std::erase_if(findings, [&](const auto& finding) { return has_already.contains(finding.id); });
  // Without a note it goes on even with nothing to send, so that the ids are remembered and the
  // service is not asked for its list again.
  if (noted && findings.empty()) return {};

  // Findings too large for a request are in no batch. Of 12 findings in batches of 5 and 6, 1
  // remains.
  std::size_t too_large = findings.size();
  for (const auto& batch : protection_service::batches(std::move(findings))) {
    too_large -= batch.size();
    const auto refused = TRY(refusal(service, {"import_threats", {{"rows", record::to_json(batch)}}}));
    if (refused) logging::warn("The service did not take what was found while it was away: {}", *refused);
  }
  if (too_large > 0) logging::warn("{} finding(s) are too large to be told to the service", too_large);
  // These ids were gathered before the known ones were erased, so the note covers all that is
  // unresolved now, refused and oversized findings included.
  known.remember(record::write(ids));
  return {};
}

}  // namespace service_handover
