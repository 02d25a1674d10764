#include <algorithm>

#include "engine/script_comments.h"

namespace engine::script_text {

namespace {

/// A variable may stand for "&", too.
bool may_hold_another_command(std::string_view text) {
  return text.find_first_of("&|%") != std::string_view::npos;
}

/// Whether the whole line is a remark. Only behind its first word "rem" ignores everything: "rem &x" runs x.
/// The second "::" in a row between parentheses ignores nothing.
bool is_remark(std::string_view command) {
  if (command.starts_with("::")) return !may_hold_another_command(command);
  if (!begins_with_rem(command)) return false;
  constexpr std::string_view kBetweenWords = "\t\v\f ,;=";
  command.remove_prefix(std::min(command.find_first_not_of(kBetweenWords, 3), command.size()));
  return !may_hold_another_command(command.substr(0, command.find_first_of(kBetweenWords)));
}

}  // namespace

std::optional<std::string> batch_code(std::string_view text) {
  CodeWriter code(text);
  bool is_continued = false;
  for (std::size_t start = 0; start < text.size();) {
    const auto [content, next] = line_at(text, start);
    const std::string_view command =
        content.substr(std::min(content.find_first_not_of("\t @"), content.size()));
    if (!is_continued && is_remark(command)) code.comment(start, start + content.size());
    is_continued = content.ends_with('^');
    start = next;
  }
  return code.finish();
}

}  // namespace engine::script_text
