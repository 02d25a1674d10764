#pragma once

#include <optional>
#include <string>
#include <vector>

#include "protection/engines.h"
#include "state/types.h"

namespace protection {

/// How well the computer is protected at this moment. Never waits for a monitor that starts, stops or scans,
/// nor for the service.
Result<types::ProtectionStatus> build_status(const Engines& engines);

struct Judgement {
  std::string overall_status;
  uint32_t security_score = 0;
};

/// What the modules and the findings come to. Findings that nobody could read are never taken for none.
Judgement judge(const std::vector<types::ModuleStatus>& modules,
                const std::optional<types::FindingSummary>& findings);

}  // namespace protection
