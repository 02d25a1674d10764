#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/newest.h"

namespace engine {

class RuleSet;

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
  /// All rule files beside the built-in one; what goes beyond is left out with a warning.
  static constexpr uint64_t kMostRuleText = 2 * 1024 * 1024;

  /// Creates the folder, brings the built-in rules there up to date and loads every rule file. Never fails:
  /// problems are logged, and the engine works with the rules that it could read.
  explicit YaraEngine(std::filesystem::path rule_folder);

  /// Reads the rule files again. Scans that run meanwhile end with the rules they began with.
  void reload_rules();
  std::size_t rule_count() const;

  /// Whether any rule could fire on a file of this name, of which `content_size` bytes would be looked at. No
  /// other file needs to be read for scan_file.
  bool admits(std::string_view name, uint64_t content_size) const;

  /// The first rule that fires. `name` is the file's name or path, for its extension alone.
  std::optional<RuleMatch> scan_file(std::string_view name, std::string_view content) const;

 private:
  void ensure_default_rules() const;

  std::filesystem::path folder_;
  Newest<RuleSet> rules_;
};

}  // namespace engine
