/*
 * Judges firewall rules by their words alone: one drop or reject anywhere counts as blocking,
 * whatever chain or condition it stands in. Files wait in a list that grows with the includes
 * found, and are read in turn until a blocking word turns up, a file can't be read or none is
 * left.
 */
#include "platform/linux/firewall_rules.h"

#include <algorithm>
#include <glob.h>
#include <vector>

#include "base/files.h"
#include "base/text.h"

namespace platform {

namespace {

namespace fs = std::filesystem;

/// The words in lower case, and texts with the quotation mark that begins them. No comments.
std::vector<std::string> words_of(std::string_view rules) {
  const auto is_in_word = [](char c) {
    return text::is_ascii_letter(c) || text::is_ascii_digit(c) || c == '_' || c == '-';
  };
  std::vector<std::string> words;
  while (!rules.empty()) {
    std::size_t size = 1;
    if (rules[0] == '#') {
      size = std::min(rules.find('\n'), rules.size());
    } else if (rules[0] == '"') {
      size = std::min(rules.find('"', 1), rules.size());
      // The opening mark stays, so that a quoted "drop" never equals the bare word. Without a
      // closing mark the text runs to the end.
      words.emplace_back(rules.substr(0, size));
      size = std::min(size + 1, rules.size());
    } else if (is_in_word(rules[0])) {
      size = static_cast<std::size_t>(std::ranges::find_if_not(rules, is_in_word) - rules.begin());
      words.push_back(text::ascii_lower(rules.substr(0, size)));
    }
    rules.remove_prefix(size);
  }
  return words;
}

/// A text that is included may have wildcards, and then stand for no file at all.
std::vector<fs::path> files_named(const std::string& pattern) {
  glob_t found{};
  std::vector<fs::path> files;
  if (::glob(pattern.c_str(), 0, nullptr, &found) == 0)
    files.assign(found.gl_pathv, found.gl_pathv + found.gl_pathc);
  ::globfree(&found);
  // A plain name without a match is kept, so that reading it fails and the answer is unknown
  // instead of no.
  if (files.empty() && pattern.find_first_of("*?[") == std::string::npos) files.emplace_back(pattern);
  return files;
}

}  // namespace

std::optional<bool> blocks_anything(const fs::path& rules, const fs::path& root) {
  constexpr uint64_t kLargest = 16 * 1024 * 1024;
  constexpr std::size_t kMostFiles = 200;  // they may include each other
  std::vector<fs::path> waiting = {rules};
  for (std::size_t at = 0; at < waiting.size(); ++at) {
    const Result<std::string> content = files::read(waiting[at], kLargest);
    // Files already read are not remembered: two that include each other fill the list until its
    // 201st entry ends the search without an answer.
    if (!content.ok() || at == kMostFiles) return std::nullopt;
    bool is_included = false;
    for (const std::string& word : words_of(*content)) {
      if (word == "drop" || word == "reject") return true;
      if (is_included && word.starts_with('"')) {
        const fs::path named = word.substr(1);
        // With root /mnt, "/etc/a.nft" becomes /mnt/etc/a.nft, and so does "a.nft". Joined as it
        // is, an absolute path would replace the root.
        std::ranges::move(files_named(root / (named.is_absolute() ? named.relative_path() : "etc" / named)),
                          std::back_inserter(waiting));
      }
      is_included = word == "include";
    }
  }
  return false;
}

}  // namespace platform
