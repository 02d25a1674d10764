/*
 * Decides which rule, if any, fires on a named piece of content. The constructor adds the patterns
 * of all rules to two searches, one for texts and one for bytes, and keeps their numbers beside
 * each rule. match() picks the rules that fit the extension and the size, runs each search once,
 * and lets fire() judge the tallies, rule by rule, until one fires. Where script_text::code_only
 * gives a reduced text, the texts are looked for there and only in their narrow form, while the
 * bytes are still looked for in the whole content.
 */
#include "engine/rule_set.h"

#include <algorithm>
#include <set>
#include <unicode/unistr.h>

#include "base/text.h"
#include "engine/path_rules.h"
#include "engine/script_text.h"

namespace engine {

namespace {

using Where = PatternSearch::Where;

/// Empty where there is none, or none that is text.
std::string lower_extension_of(std::string_view name) {
  const std::string_view extension = extension_of(name);
  return text::is_valid_utf8(extension) ? text::lower(extension) : "";
}

// A character above U+FFFF is two units and so gives four bytes; "A" gives 0x41, 0.
std::string utf16le(std::string_view text) {
  const auto units = icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())});
  std::string bytes;
  for (int32_t i = 0; i < units.length(); ++i) {
    bytes += static_cast<char>(units[i] & 0xFF);
    bytes += static_cast<char>(units[i] >> 8);
  }
  return bytes;
}

/// The search reads A to Z as small letters, and half a character may look like one: "ł" is 'B', 1.
std::string wide_form(std::string_view lowered) { return text::ascii_lower(utf16le(lowered)); }

int hex_digit(char c) {
  if (text::is_ascii_digit(c)) return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

}  // namespace

// White space may stand even inside a byte: "4 D5a" gives 0x4d, 0x5a. An odd number of digits
// gives nothing, but a blank text gives an empty string, which the constructor treats differently.
std::optional<std::string> parse_hex_pattern(std::string_view text) {
  std::string bytes;
  // The first digit of a byte that waits for its second, or -1.
  int high = -1;
  for (std::size_t at = 0; at < text.size();) {
    // Kept before next_character() moves `at` on. One byte is enough, as no part of a longer UTF-8
    // character looks like a digit or letter of ASCII.
    const char first = text[at];
    if (text::is_white_space(text::next_character(text, at))) continue;
    const int digit = hex_digit(first);
    if (digit < 0) return std::nullopt;
    if (high >= 0) bytes += static_cast<char>(high * 16 + digit);
    high = high >= 0 ? -1 : digit;
  }
  if (high >= 0) return std::nullopt;
  return bytes;
}

RuleSet::RuleSet(std::vector<YaraRule> rules) {
  for (YaraRule& record : rules) {
    Rule rule;
    for (const StringPattern& pattern : record.strings) {
      // Added for an empty pattern too: fire() and has_every_group() use one index for
      // rule.strings and record.strings.
      Text& text = rule.strings.emplace_back();
      // The search takes no empty sequence; has() answers for these without a tally.
      if (pattern.value.empty()) continue;
      const std::string lowered = text::lower(pattern.value);
      // Added even when `ascii` is false, because has() needs the narrow form for reduced text.
      text.narrow = texts_.add(lowered, pattern.word ? Where::WholeWord : Where::Anywhere);
      if (pattern.wide)
        text.wide = texts_.add(wide_form(lowered), pattern.word ? Where::WholeWideWord : Where::Anywhere);
    }
    for (const HexPattern& pattern : record.hex_patterns) {
      std::optional<Id>& id = rule.hex_patterns.emplace_back();
      const std::optional<std::string> bytes = parse_hex_pattern(pattern.value);
      // Unreadable digits leave the id unset: the pattern is never found but still counts towards
      // "all", so such a rule can't fire.
      if (bytes) id = bytes->empty() ? kInEveryContent : bytes_.add(*bytes);
    }
    if (record.at_most && !record.at_most->value.empty()) {
      const std::string lowered = text::lower(record.at_most->value);
      rule.at_most = {texts_.add(lowered), texts_.add(wide_form(lowered))};
    }
    // Moved only now, since the loops above still read the record.
    rule.record = std::move(record);
    rules_.push_back(std::move(rule));
  }
  texts_.prepare();
  bytes_.prepare();
}

bool RuleSet::is_tried(const Rule& rule, std::string_view extension, uint64_t content_size) {
  const YaraRule& record = rule.record;
  // fire() needs at least one found pattern, so such a rule could never fire.
  if (record.strings.empty() && record.hex_patterns.empty()) return false;
  if (record.max_file_size != 0 && content_size > record.max_file_size) return false;
  const auto& wanted = record.target_extensions;
  return wanted.empty() || std::any_of(wanted.begin(), wanted.end(), [&](const std::string& one) {
           return text::same_ignoring_case(one, extension);
         });
}

// Makes the same test as match() but without the content: when this is false, match() finds
// nothing for that name and size.
bool RuleSet::admits(std::string_view name, uint64_t content_size) const {
  const std::string extension = lower_extension_of(name);
  return std::any_of(rules_.begin(), rules_.end(),
                     [&](const Rule& rule) { return is_tried(rule, extension, content_size); });
}

std::optional<RuleMatch> RuleSet::match(std::string_view name, std::string_view content) const {
  const std::string extension = lower_extension_of(name);
  std::vector<const Rule*> tried;
  for (const Rule& rule : rules_) {
    if (is_tried(rule, extension, content.size())) tried.push_back(&rule);
  }
  // Spares both searches when no rule could fire.
  if (tried.empty()) return std::nullopt;

  const std::optional<std::string> code = script_text::code_only(extension, content);
  const Found found = {code.has_value(), texts_.count(code ? *code : content), bytes_.count(content)};
  for (const Rule* rule : tried) {
    // The order of the rules decides: the first that fires is the answer, and later ones are not
    // judged.
    if (auto match = fire(found, *rule)) return match;
  }
  return std::nullopt;
}

// In reduced text the narrow form is looked for whatever `ascii` says, so a pattern that is only
// wide can still be found in a script.
bool RuleSet::has(const Found& found, const StringPattern& pattern, const Text& text) {
  const bool narrow = found.reduced || pattern.ascii;
  const bool wide = !found.reduced && pattern.wide;
  // An empty text is in any content, but never as a whole word. This must return before the
  // tallies are read, as the constructor gave the pattern no numbers.
  if (pattern.value.empty()) return !pattern.word && (narrow || wide);
  return (narrow && found.texts[text.narrow].times > 0) || (wide && found.texts[text.wide].times > 0);
}

bool RuleSet::is_too_frequent(const Found& found, const Rule& rule) {
  const auto& limit = rule.record.at_most;
  if (!limit || limit->value.empty()) return false;
  const uint64_t wide = found.reduced ? 0 : found.texts[rule.at_most.wide].times;
  // Both forms count together: with a limit of 2, one narrow and one wide are allowed, and one
  // more of either stops the rule.
  return found.texts[rule.at_most.narrow].times + wide > limit->times;
}

// Patterns without a group have no say here, and a rule without groups never passes. With groups
// "a" and "b", finds in "a" alone are not enough.
bool RuleSet::has_every_group(const Found& found, const Rule& rule) {
  std::set<std::string_view> groups;
  std::set<std::string_view> found_groups;
  for (std::size_t i = 0; i < rule.strings.size(); ++i) {
    const StringPattern& pattern = rule.record.strings[i];
    if (!pattern.group) continue;
    groups.insert(*pattern.group);
    if (has(found, pattern, rule.strings[i])) found_groups.insert(*pattern.group);
  }
  return !groups.empty() && found_groups == groups;
}

std::optional<RuleMatch> RuleSet::fire(const Found& found, const Rule& rule) {
  const YaraRule& record = rule.record;
  std::vector<std::string> patterns;
  bool has_telltales = false;
  bool telltale_found = false;
  for (std::size_t i = 0; i < record.strings.size(); ++i) {
    const StringPattern& pattern = record.strings[i];
    // Noted before the search result is looked at, so that a telltale that wasn't found still
    // holds the rule back.
    has_telltales |= pattern.telltale;
    if (!has(found, pattern, rule.strings[i])) continue;
    patterns.push_back(pattern.id);
    telltale_found |= pattern.telltale;
  }
  for (std::size_t i = 0; i < record.hex_patterns.size(); ++i) {
    const std::optional<Id>& id = rule.hex_patterns[i];
    // kInEveryContent must be tested first, as it stands for no tally.
    if (id && (*id == kInEveryContent || found.bytes[*id].times > 0))
      patterns.push_back(record.hex_patterns[i].id);
  }

  if (patterns.empty()) return std::nullopt;
  // Each pattern is listed at most once, however often it was found, so the two numbers can be
  // compared: three strings and one hex pattern need four entries.
  const std::size_t all = record.strings.size() + record.hex_patterns.size();
  if (record.condition == "all" && patterns.size() < all) return std::nullopt;
  if (record.condition == "all_groups" && !has_every_group(found, rule)) return std::nullopt;
  if (has_telltales && !telltale_found) return std::nullopt;
  if (is_too_frequent(found, rule)) return std::nullopt;
  return RuleMatch{record.name, record.description, record.severity, record.threat_type, std::move(patterns)};
}

}  // namespace engine
