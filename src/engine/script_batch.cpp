#include <algorithm>

#include "engine/script_comments.h"

namespace engine::script_text {

std::optional<std::string> batch_code(std::string_view text) {
  CodeWriter code(text);
  bool is_continued = false;
  for (std::size_t start = 0; start < text.size();) {
    const auto [content, next] = line_at(text, start);
    const std::string_view command =
        content.substr(std::min(content.find_first_not_of("\t @"), content.size()));
    if (!is_continued && (command.starts_with("::") || begins_with_rem(command)))
      code.comment(start, start + content.size());
    is_continued = content.ends_with('^');
    start = next;
  }
  return code.finish();
}

}  // namespace engine::script_text
