#include "engine/yara.h"

namespace engine {

std::optional<RuleMatch> YaraEngine::scan_file(std::string_view, std::string_view) const {
  return std::nullopt;
}

}  // namespace engine
