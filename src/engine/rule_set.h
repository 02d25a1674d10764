#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/pattern_search.h"
#include "engine/rule_record.h"
#include "engine/yara.h"

namespace engine {

/// Rules made ready for matching. Never changes, so any number of threads may use it.
class RuleSet {
 public:
  explicit RuleSet(std::vector<YaraRule> rules);

  std::size_t size() const { return rules_.size(); }
  /// As YaraEngine::admits.
  bool admits(std::string_view name, uint64_t content_size) const;
  /// As YaraEngine::scan_file.
  std::optional<RuleMatch> match(std::string_view name, std::string_view content) const;

 private:
  using Id = PatternSearch::Id;
  /// The number of no bytes at all, which every content holds.
  static constexpr Id kInEveryContent = ~Id{0};

  /// The numbers of a text in its two forms.
  struct Text {
    Id narrow = 0;
    Id wide = 0;
  };
  struct Rule {
    YaraRule record;
    std::vector<Text> strings;
    /// None for what is no hexadecimal text.
    std::vector<std::optional<Id>> hex_patterns;
    Text at_most;
  };
  /// What the searches found in one content.
  struct Found {
    /// The comments of a script were taken out; all that is left is UTF-8.
    bool reduced = false;
    std::vector<PatternSearch::Tally> texts;
    std::vector<PatternSearch::Tally> bytes;
  };

  static bool is_tried(const Rule& rule, std::string_view extension, uint64_t content_size);
  static bool has(const Found& found, const StringPattern& pattern, const Text& text);
  static bool is_too_frequent(const Found& found, const Rule& rule);
  static bool has_every_group(const Found& found, const Rule& rule);
  static std::optional<RuleMatch> fire(const Found& found, const Rule& rule);

  std::vector<Rule> rules_;
  PatternSearch texts_{PatternSearch::Case::Ignore};
  PatternSearch bytes_{PatternSearch::Case::Exact};
};

/// The bytes that a hexadecimal text stands for; nothing when it is none.
std::optional<std::string> parse_hex_pattern(std::string_view text);

}  // namespace engine
