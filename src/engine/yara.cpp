#include "engine/yara.h"

#include <algorithm>
#include <fmt/format.h>
#include <iterator>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "engine/built_in_rules.h"
#include "engine/rule_set.h"

namespace engine {

namespace {

constexpr std::string_view kBuiltInFile = "default_rules.json";
constexpr std::string_view kRulesVersion = "6";

std::string quoted(const std::filesystem::path& path) { return json::write(path.string()); }

Result<std::string> read_text(const std::filesystem::path& path, uint64_t limit) {
  std::string content = TRY(files::read(path, limit));
  if (!text::is_valid_utf8(content)) return error::serialization("the file is not UTF-8 text");
  return content;
}

/// A failure tells where: of a rule that lacks something, where the rule begins.
Result<std::vector<YaraRule>> parse_rules(std::string_view text) {
  const auto entries = TRY(record::read<Json::Array>(text));
  std::vector<YaraRule> rules;
  for (const Json& entry : entries) {
    Result<YaraRule> rule = record::from_json<YaraRule>(entry);
    if (!rule.ok())
      return error::serialization(rule.error().message + " in the rule at " +
                                  json::place_of_entry(text, rules.size()));
    rules.push_back(std::move(*rule));
  }
  return rules;
}

bool is_whole(const std::filesystem::path& rules) {
  const auto text = read_text(rules, YaraEngine::kMostRuleText);
  return text.ok() && parse_rules(*text).ok();
}

/// Somebody may have added rules there, with a typing error. Under its new name it isn't loaded. While there
/// is no room for a whole one, it stays where it is.
Result<> replace_damaged(const std::filesystem::path& rules) {
  std::filesystem::path aside;
  for (int number = 1; aside.empty() || files::exists(aside); ++number) {
    aside = rules.string() + fmt::format(".damaged-{}", number);
  }
  TRY(files::rename_new(rules, aside));
  const Result<> written = files::replace(rules, built_in_rules());
  if (!written.ok()) {
    files::rename_new(aside, rules).ignore();
    return written;
  }
  logging::warn("The rule file {} can't be read, and is kept as {}", quoted(rules), quoted(aside.filename()));
  return {};
}

/// Changes that somebody made to the rules are kept until there is a new version.
Result<> bring_up_to_date(const std::filesystem::path& rules, const std::filesystem::path& marker) {
  const bool is_there = is_whole(rules);
  if (is_there && text::trim(files::read(marker, 1024).value_or("")) == kRulesVersion) return {};
  const bool is_damaged = !is_there && files::exists(rules);
  TRY(is_damaged ? replace_damaged(rules) : files::replace(rules, built_in_rules()));
  files::replace(marker, kRulesVersion).ignore();  // without it the next start writes both again
  logging::info("Default YARA rules written to {}", quoted(rules));
  return {};
}

}  // namespace

YaraEngine::YaraEngine(std::filesystem::path rule_folder) : folder_(std::move(rule_folder)) {
  std::error_code no_folder;  // then there are no rules, and loading says so
  std::filesystem::create_directories(folder_, no_folder);
  ensure_default_rules();
  reload_rules();
}

void YaraEngine::ensure_default_rules() const {
  const Result<> written = bring_up_to_date(folder_ / kBuiltInFile, folder_ / ".rules_version");
  if (!written.ok()) logging::warn("Failed to write default YARA rules: {}", written.error().message);
}

void YaraEngine::reload_rules() {
  std::vector<YaraRule> rules;
  uint64_t left = kMostRuleText;
  for (const auto& entry : FolderEntries(folder_)) {
    const std::filesystem::path& path = entry.path();
    if (path.extension() != ".json") continue;
    const bool is_built_in = path.filename() == kBuiltInFile;  // which other files never push out
    const auto leave_out = [&](std::string_view trying, const AppError& why) {
      logging::warn("Failed to {} rule file {}: {}", trying, quoted(path), why.message);
      // A typing error must not end what our own rules find.
      if (is_built_in) std::ranges::move(parse_rules(built_in_rules()).value(), std::back_inserter(rules));
    };
    const auto text = read_text(path, is_built_in ? kMostRuleText : left);
    if (!text.ok()) {
      leave_out("read", text.error());
      continue;
    }
    auto loaded = parse_rules(*text);
    if (!loaded.ok()) {
      leave_out("parse", loaded.error());
      continue;
    }
    if (!is_built_in) left -= text->size();
    logging::info("Loaded {} rules from Some({})", loaded->size(), quoted(path.filename()));
    std::move(loaded->begin(), loaded->end(), std::back_inserter(rules));
  }

  const std::size_t count = rules.size();
  rules_.replace(std::make_shared<RuleSet>(std::move(rules)));
  logging::info("YARA engine loaded {} rules total", count);
}

std::size_t YaraEngine::rule_count() const { return rules_.get().size(); }

bool YaraEngine::admits(std::string_view name, uint64_t content_size) const {
  return rules_.get().admits(name, content_size);
}

std::optional<RuleMatch> YaraEngine::scan_file(std::string_view name, std::string_view content) const {
  return rules_.get().match(name, content);
}

}  // namespace engine
