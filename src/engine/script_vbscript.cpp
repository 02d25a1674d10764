#include "base/text.h"
#include "engine/script_comments.h"

namespace engine::script_text {

namespace {

/// Where the comment of a line begins; its end when there is none.
std::size_t comment_start(std::string_view line, bool is_continued) {
  std::size_t blanks = 0;
  for (std::size_t at = 0; at < line.size() && text::is_white_space(text::next_character(line, at));)
    blanks = at;
  if (!is_continued && begins_with_rem(line.substr(blanks))) return blanks;

  char end = '\0';  // of a text, or of a name in brackets, which may hold any characters
  for (std::size_t at = 0; at < line.size(); ++at) {
    const char c = line[at];
    if (end != '\0') {
      if (c == end) end = '\0';
    } else if (c == '\'') {
      return at;
    } else if (c == '"' || c == '[') {
      end = c == '"' ? '"' : ']';
    }
  }
  return line.size();
}

/// Whether the line ends with " _", white space behind it aside.
bool goes_on(std::string_view line) {
  const std::size_t mark = line.rfind('_');
  return mark != std::string_view::npos && mark > 0 && line[mark - 1] == ' ' &&
         text::trim(line.substr(mark + 1)).empty();
}

}  // namespace

std::optional<std::string> vbscript_code(std::string_view text) {
  CodeWriter code(text);
  bool is_continued = false;
  for (std::size_t start = 0; start < text.size();) {
    const auto [content, next] = line_at(text, start);
    const std::size_t comment = comment_start(content, is_continued);
    if (comment < content.size()) code.comment(start + comment, start + content.size());
    is_continued = comment == content.size() && goes_on(content);
    start = next;
  }
  return code.finish();
}

}  // namespace engine::script_text
