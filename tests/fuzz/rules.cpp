/*
 * Checks engine::RuleSet against a slower second matcher that applies the same conditions in plain
 * steps. The fuzz input becomes rules, an extension and content, either read as they stand or
 * built byte by byte from a small alphabet. Both paths end in compare, which runs the two matchers
 * on the same data and traps where they disagree. The order of the rules counts: the first one
 * that fires in the plain matcher has to be the one the rule set reports, with the same pattern
 * ids in the same order.
 */
#include <algorithm>

#include "base/text.h"
#include "engine/rule_set.h"
#include "engine/script_text.h"

namespace {

using engine::YaraRule;

/// The matcher once more, slow and word by word: every pattern is looked for on its own.
class PlainMatcher {
 public:
  // Keeps only a view of the content, which must outlive the matcher. Strings are looked for in
  // lowered text: the extracted code if there is any, else the raw content.
  PlainMatcher(std::string_view extension, std::string_view content) : content_(content) {
    const auto code = engine::script_text::code_only(extension, content);
    is_code_ = code.has_value();
    text_ = text::ascii_lower(code ? *code : content);
  }

  // Ids come in rule order, strings before hex patterns, because compare checks the whole list. No
  // value means that the rule does not fire.
  std::optional<std::vector<std::string>> fire(const YaraRule& rule) const {
    std::vector<std::string> ids;
    std::vector<std::string> groups;
    bool telltale_found = false;
    for (const auto& pattern : rule.strings) {
      if (!has(pattern)) continue;
      ids.push_back(pattern.id);
      if (pattern.group) groups.push_back(*pattern.group);
      telltale_found |= pattern.telltale;
    }
    for (const auto& pattern : rule.hex_patterns) {
      // Hex patterns are looked for in the unlowered content, even for scripts. One that can't be
      // parsed adds no id, so an "all" rule holding it can't fire.
      const auto bytes = engine::parse_hex_pattern(pattern.value);
      if (bytes && content_.find(*bytes) != std::string_view::npos) ids.push_back(pattern.id);
    }
    if (ids.empty()) return std::nullopt;
    if (rule.condition == "all" && ids.size() != rule.strings.size() + rule.hex_patterns.size())
      return std::nullopt;
    // With "all_groups", each group named by a string needs a hit from one of its strings, and a
    // rule without groups never fires.
    bool has_groups = false;
    bool has_telltales = false;
    for (const auto& pattern : rule.strings) {
      has_telltales |= pattern.telltale;
      if (!pattern.group || rule.condition != "all_groups") continue;
      has_groups = true;
      if (std::find(groups.begin(), groups.end(), *pattern.group) == groups.end()) return std::nullopt;
    }
    if (rule.condition == "all_groups" && !has_groups) return std::nullopt;
    // Once a rule has telltale strings, one of them must be found; hits of other strings or hex
    // patterns are not enough.
    if (has_telltales && !telltale_found) return std::nullopt;
    if (rule.at_most) {
      const std::string value = text::lower(rule.at_most->value);
      // Plain and wide occurrences add up: with a limit of 2, two plain and one wide make 3 and
      // stop the rule.
      if (count(value) + (is_code_ ? 0 : count(wide(value))) > rule.at_most->times) return std::nullopt;
    }
    return ids;
  }

 private:
  static std::string wide(std::string_view text) {
    std::string bytes;
    const auto add = [&](char32_t unit) {
      bytes += static_cast<char>(unit & 0xFF);
      bytes += static_cast<char>(unit >> 8);
    };
    for (std::size_t at = 0; at < text.size();) {
      const char32_t character = text::next_character(text, at);
      // Characters above 0xFFFF become two units, low byte first: U+1D41A gives 0xD835 and 0xDC1A,
      // so the bytes 35 D8 1A DC.
      if (character > 0xFFFF) add(0xD800 + ((character - 0x10000) >> 10));
      add(character > 0xFFFF ? 0xDC00 + (character & 0x3FF) : character);
    }
    // The content was lowered byte by byte, so the wide bytes must be too: "ł" is 42 01, and its
    // 42 turns into 62 on both sides.
    return text::ascii_lower(bytes);
  }

  bool has(const engine::StringPattern& pattern) const {
    const std::string value = text::lower(pattern.value);
    // In extracted code the ascii and wide flags don't matter: each string is looked for once, in
    // plain form.
    return ((is_code_ || pattern.ascii) && has(value, pattern.word, 1)) ||
           (!is_code_ && pattern.wide && has(wide(value), pattern.word, 2));
  }

  bool has(std::string_view value, bool word, std::size_t width) const {
    if (!word) return text_.find(value) != std::string::npos;
    if (value.empty()) return false;
    // Moves on by one byte, as a good hit may overlap a rejected one: in "xa a a" the word "a a"
    // fails at 1, next to the x, but holds at 3.
    for (auto at = text_.find(value); at != std::string::npos; at = text_.find(value, at + 1)) {
      const std::size_t end = at + value.size();
      const bool touched_before = at >= width && is_letter(at - width, width);
      const bool touched_behind = end + width <= text_.size() && is_letter(end, width);
      if (!touched_before && !touched_behind) return true;
    }
    return false;
  }

  bool is_letter(std::size_t at, std::size_t width) const {
    return text::is_ascii_letter_or_digit(text_[at]) && (width == 1 || text_[at + 1] == '\0');
  }

  uint64_t count(std::string_view value) const {
    uint64_t times = 0;
    // Counts without overlap, so "aa" is once in "aaa". An empty value counts 0; searching for it
    // would never end.
    for (auto at = value.empty() ? std::string::npos : text_.find(value); at != std::string::npos;
         at = text_.find(value, at + value.size()))
      ++times;
    return times;
  }

  std::string_view content_;
  bool is_code_ = false;
  std::string text_;
};

void compare(const std::vector<YaraRule>& rules, const std::string& extension, std::string_view content) {
  const engine::RuleSet set(rules);
  const std::string name = "file." + extension;
  const auto match = set.match(name, content);
  if (match && !set.admits(name, content.size())) __builtin_trap();

  const PlainMatcher plain(extension, content);
  for (const YaraRule& rule : rules) {
    // A limit of 0 means no limit, and content of exactly the limit still passes.
    if (rule.max_file_size != 0 && content.size() > rule.max_file_size) continue;
    const auto& wanted = rule.target_extensions;
    if (!wanted.empty() && std::none_of(wanted.begin(), wanted.end(), [&](const std::string& one) {
          return text::same_ignoring_case(one, extension);
        }))
      continue;
    const auto ids = plain.fire(rule);
    if (!ids) continue;
    if (!match || match->name != rule.name || match->patterns != *ids) __builtin_trap();
    return;
  }
  if (match) __builtin_trap();
}

/// Makes small rules of any bytes. Few different letters: so patterns overlap, and many are found.
class Maker {
 public:
  explicit Maker(std::string_view bytes) : bytes_(bytes) { shortest_ = number(5); }

  // Uses up one byte a call and gives 0 once they run out, so making rules always ends. The
  // argument must not be 0.
  unsigned number(unsigned below) {
    if (bytes_.empty()) return 0;
    const auto byte = static_cast<unsigned char>(bytes_.front());
    bytes_.remove_prefix(1);
    return byte % below;
  }
  bool yes() { return number(2) == 1; }

  std::string text(std::size_t length) {
    constexpr std::string_view kLetters[] = {"a", "b", "A", {"\0", 1}, " ", "ł", "B", "\U0001D41A", "1", "a"};
    std::string text;
    while (length-- > 0) text += kLetters[number(10)];
    return text;
  }

  YaraRule rule(int index) {
    constexpr std::string_view kConditions[] = {"any", "all", "all_groups"};
    YaraRule rule{.name = std::to_string(index)};
    for (unsigned i = number(5); i > 0; --i) {
      engine::StringPattern pattern{.id = std::to_string(i), .value = text(shortest_ + number(5))};
      pattern.ascii = !yes();
      pattern.wide = yes();
      pattern.word = yes();
      pattern.telltale = number(8) == 1;
      if (yes()) pattern.group = text(1);
      rule.strings.push_back(pattern);
    }
    for (unsigned i = number(3); i > 0; --i)
      rule.hex_patterns.push_back({"h", yes() ? "61 41" : "6200 61 00"});
    rule.condition = kConditions[number(3)];
    if (yes()) rule.at_most = {text(shortest_ + number(3)), number(4)};
    return rule;
  }

  // One letter for each byte left, so this has to come after the rules are made.
  std::string rest() { return text(bytes_.size()); }

 private:
  std::string_view bytes_;
  unsigned shortest_ = 0;
};

}  // namespace

/// Either a rule file, a line with an extension and the content to match; or bytes that both are made of.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view input(reinterpret_cast<const char*>(data), size);
  if (input.starts_with('[')) {
    const std::size_t end = std::min(input.find("\n]\n"), size);
    // The rules end with the bracket at end + 1, and the rest starts after its line break. Without
    // that ending the whole input is read as rules, and extension and content stay empty.
    const auto rules = record::read<std::vector<YaraRule>>(input.substr(0, end + 2));
    if (!rules.ok()) return 0;
    const std::string_view rest = input.substr(std::min(end + 3, size));
    const std::size_t line = std::min(rest.find('\n'), rest.size());
    const std::string extension(rest.substr(0, line));
    if (!std::all_of(extension.begin(), extension.end(), text::is_ascii_letter)) return 0;
    compare(*rules, extension, rest.substr(std::min(line + 1, rest.size())));
    return 0;
  }
  Maker maker(input);
  const std::string extension = maker.yes() ? "bat" : "txt";
  std::vector<YaraRule> rules;
  for (int i = static_cast<int>(maker.number(4)); i >= 0; --i) rules.push_back(maker.rule(i));
  compare(rules, extension, maker.rest());
  return 0;
}
