#pragma once

#include "db/findings.h"
#include "findings/detections.h"
#include "shell/commands.h"
#include "state/types.h"

/// What was found, as the pages read it. While the protection service carries the protection work, its log is
/// the one that counts: then all of these wait for it. They fail with it, or with the store.
namespace findings {

Result<std::vector<types::ThreatInfo>> get_threat_log(db::Database& store,
                                                      protection_service::ServiceLink& link,
                                                      std::optional<uint32_t> limit);
/// The person's own first, and then the newest. Where there are more than `limit`, the files that wait for a
/// decision stay before others.
Result<std::vector<db::Finding>> get_findings(db::Database& store, protection_service::ServiceLink& link,
                                              std::optional<uint32_t> limit);
/// May hold more than `limit` rows: what asks for a review or waits in the company's console is always there,
/// since the protection status sends people here for it, and so is the detection with the id `opened`.
Result<std::vector<DetectionRow>> get_detection_history(db::Database& store,
                                                        protection_service::ServiceLink& link,
                                                        std::optional<uint32_t> limit,
                                                        const std::optional<std::string>& opened = {});

void add_threat_log_commands(shell::Commands& commands);

}  // namespace findings
