/*
 * Starts protection with every module at its default switch, and scores it by the active share of
 * the modules that are available.
 */
#include "state/app_state.h"

#include <algorithm>

namespace state {

ProtectionState::ProtectionState() {
  for (const Module& module : all_modules()) modules.push_back({module});
}

uint32_t ProtectionState::security_score_from(const std::vector<types::ModuleStatus>& modules) {
  const auto count = [&](auto matches) {
    return static_cast<uint32_t>(std::count_if(modules.begin(), modules.end(), matches));
  };
  const uint32_t counted = count([](const auto& module) { return module.status != "unavailable"; });
  const uint32_t active = count([](const auto& module) { return module.status == "active"; });
  // Rounded down: 2 active of 3 counted give 66. With none counted, 0 avoids a division by zero.
  return counted == 0 ? 0 : std::min(active * 100 / counted, 100u);
}

}  // namespace state
