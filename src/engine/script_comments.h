#pragma once

#include <optional>
#include <string>
#include <string_view>

/// How each script language is taken apart. Only script_text.cpp calls this.
namespace engine::script_text {

/// Copies a text, but for its comments.
class CodeWriter {
 public:
  explicit CodeWriter(std::string_view text);
  /// From `start` up to `end`, behind the comments before it: a blank a character, line breaks stay.
  void comment(std::size_t start, std::size_t end);
  std::string finish();

 private:
  std::string_view text_;
  std::size_t done_ = 0;
  std::string code_;
};

/// A line without the line feeds and carriage returns at its end, and where the next one begins.
struct Line {
  std::string_view content;
  std::size_t next = 0;
};
Line line_at(std::string_view text, std::size_t start);
/// Whether a line begins at `at`.
bool is_line_start(std::string_view text, std::size_t at);
/// Where the line that holds `at` ends: at its line feed or at the text's end.
std::size_t line_end(std::string_view text, std::size_t at);

/// Whether `line` begins with the word "rem", in any letter case, and is a comment by that.
bool begins_with_rem(std::string_view line);

/// The text with blank comments; nothing when something in it has no end. The text is valid UTF-8.
std::optional<std::string> batch_code(std::string_view text);
std::optional<std::string> vbscript_code(std::string_view text);
std::optional<std::string> powershell_code(std::string_view text);
std::optional<std::string> javascript_code(std::string_view text);

}  // namespace engine::script_text
