#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

/// The rule that fired on some content.
struct RuleMatch {
  std::string name;
  std::string description;
  std::string severity;
  std::string threat_type;
  /// The ids of the rule's patterns that were found.
  std::vector<std::string> patterns;
};

/// Finds harmful content by the program's own pattern rules. From any thread.
class YaraEngine {
 public:
  /// The matcher looks at this many bytes of a file's beginning.
  static constexpr uint64_t kMostContent = 5 * 1024 * 1024;

  /// The first rule that fires. `name` is the file's name or path, for its extension alone.
  std::optional<RuleMatch> scan_file(std::string_view name, std::string_view content) const;
};

}  // namespace engine
