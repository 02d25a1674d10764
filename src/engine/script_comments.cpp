/*
 * A writer copies a text and blanks the comments it is told of, in rising order, while small
 * helpers find the lines that the language readers go by.
 */
#include "engine/script_comments.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace engine::script_text {

CodeWriter::CodeWriter(std::string_view text) : text_(text) { code_.reserve(text.size()); }

void CodeWriter::comment(std::size_t start, std::size_t end) {
  code_ += text_.substr(done_, start - done_);
  for (std::size_t at = start; at < end;) {
    const char32_t character = text::next_character(text_, at);
    // A character of several bytes becomes one blank, so the code may be shorter than the text and
    // offsets differ.
    code_ += character == '\n' || character == '\r' ? static_cast<char>(character) : ' ';
  }
  done_ = end;
}

std::string CodeWriter::finish() {
  code_ += text_.substr(done_);
  return std::move(code_);
}

Line line_at(std::string_view text, std::size_t start) {
  // In "ab\r\nc" from 0 the line feed is at 3, so the next line begins at 4 and the content is
  // "ab".
  const std::size_t next = std::min(line_end(text, start) + 1, text.size());
  std::string_view content = text.substr(start, next - start);
  while (content.ends_with('\n') || content.ends_with('\r')) content.remove_suffix(1);
  return {content, next};
}

bool is_line_start(std::string_view text, std::size_t at) { return at == 0 || text[at - 1] == '\n'; }

std::size_t line_end(std::string_view text, std::size_t at) {
  return std::min(text.find('\n', at), text.size());
}

bool begins_with_rem(std::string_view line) {
  return text::same_ignoring_case(line.substr(0, 3), "rem") &&
         (line.size() == 3 || line[3] == ' ' || line[3] == '\t');
}

}  // namespace engine::script_text
