#include "service_handover/new_findings.h"

#include <unordered_set>

#include "base/logging.h"
#include "protection_service/batches.h"
#include "service_handover/answers.h"

namespace service_handover {

Result<> hand_over_findings(db::Database& store, db::Remembered& known, protection_service::Ipc& service) {
  std::vector<db::ThreatLogEntry> findings = TRY(store.unresolved_findings());
  std::vector<std::string> ids;
  for (const db::ThreatLogEntry& finding : findings) ids.push_back(finding.id);
  if (const std::optional<std::string> noted = TRY(known.recall())) {
    const auto old = record::read<std::vector<std::string>>(*noted).value_or({});
    const std::unordered_set<std::string> has_already(old.begin(), old.end());
    std::erase_if(findings, [&](const auto& finding) { return has_already.contains(finding.id); });
    if (findings.empty()) return {};
    for (const auto& batch : protection_service::batches(std::move(findings))) {
      const auto refused = TRY(refusal(service, {"import_threats", {{"rows", record::to_json(batch)}}}));
      if (refused) logging::warn("The service did not take what was found while it was away: {}", *refused);
    }
  }
  known.remember(record::write(ids));
  return {};
}

}  // namespace service_handover
