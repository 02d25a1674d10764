#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

/// The rules as they stand in the rule folder's JSON files.
namespace engine {

/// A text to find, whatever the case of its letters.
struct StringPattern {
  std::string id;
  std::string value;
  /// Looked for as UTF-8.
  bool ascii = true;
  /// Looked for as UTF-16, low byte first.
  bool wide = false;
  std::optional<std::string> group;
  /// Counts only where no ASCII letter or digit touches it.
  bool word = false;
  /// A rule with telltales fires only when one of them was found.
  bool telltale = false;
  static constexpr auto fields = record::fields(
      record::field("id", &StringPattern::id), record::field("value", &StringPattern::value),
      record::or_default("ascii", &StringPattern::ascii), record::or_default("wide", &StringPattern::wide),
      record::field("group", &StringPattern::group), record::or_default("word", &StringPattern::word),
      record::or_default("telltale", &StringPattern::telltale));
};

/// Bytes to find, in hexadecimal digits with any white space. What can't be read so is never found.
struct HexPattern {
  std::string id;
  std::string value;
  static constexpr auto fields =
      record::fields(record::field("id", &HexPattern::id), record::field("value", &HexPattern::value));
};

/// The rule doesn't fire on content that holds `value` more often.
struct AtMost {
  std::string value;
  uint64_t times = 0;
  static constexpr auto fields =
      record::fields(record::field("value", &AtMost::value), record::field("times", &AtMost::times));
};

struct YaraRule {
  std::string name;
  std::string description;
  std::string severity;
  std::string threat_type;
  std::vector<StringPattern> strings;
  std::vector<HexPattern> hex_patterns;
  /// "all": every pattern was found; "all_groups": one of every group; any other text: one at all.
  std::string condition = "any";
  /// Larger content is not looked at; 0 for no limit.
  uint64_t max_file_size = 0;
  /// Without the dot; none for every file.
  std::vector<std::string> target_extensions;
  std::optional<AtMost> at_most;
  static constexpr auto fields = record::fields(
      record::field("name", &YaraRule::name), record::field("description", &YaraRule::description),
      record::field("severity", &YaraRule::severity), record::field("threat_type", &YaraRule::threat_type),
      record::or_default("strings", &YaraRule::strings),
      record::or_default("hex_patterns", &YaraRule::hex_patterns),
      record::or_default("condition", &YaraRule::condition),
      record::or_default("max_file_size", &YaraRule::max_file_size),
      record::or_default("target_extensions", &YaraRule::target_extensions),
      record::field("at_most", &YaraRule::at_most));
};

}  // namespace engine
