#include "engine/script_text.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "engine/script_comments.h"

namespace engine::script_text {

namespace {

/// In small letters.
using Words = std::vector<std::string_view>;

/// Whether the script refers to its own file ("%0", "%~f0"). Its folder alone ("%~dp0") does not count.
bool names_own_file(std::string_view code) {
  for (std::size_t at = code.find('%'); at != std::string_view::npos; at = code.find('%', at)) {
    ++at;
    const bool has_tilde = code.substr(at).starts_with('~');
    const std::size_t start = at + (has_tilde ? 1 : 0);
    std::size_t end = start;
    while (end < code.size() && text::is_ascii_letter(code[end])) ++end;
    if (end == code.size() || code[end] != '0') continue;
    const std::string_view letters = code.substr(start, end - start);
    const bool is_folder =
        has_tilde && !letters.empty() && letters.find_first_not_of("dps") == std::string_view::npos;
    if (!is_folder) return true;
  }
  return false;
}

struct Language {
  Words extensions;
  std::optional<std::string> (*code)(std::string_view text);
  /// With any of these a script may run its comments: as a whole word, or anywhere.
  Words suspect_words;
  Words suspect_texts;
  bool (*is_suspect)(std::string_view code) = nullptr;
  /// Wherever one of these stands, comments included, interpreters disagree on what is a comment.
  Words unclear_texts = {};
  /// Otherwise a mark at the file's beginning is a part of its first line, and the rest runs byte by byte.
  bool knows_encodings = true;
};

const std::vector<Language> kLanguages = {
    {{"bat", "cmd"},
     batch_code,
     {},
     {},
     names_own_file,
     {"\x1A"},  // ends a line
     /*knows_encodings=*/false},
    {{"ps1", "psm1", "psd1"},
     powershell_code,
     {"iex"},
     {"invoke-expression", "scriptblock", "invokescript", "newscriptblock", "$myinvocation",
      "$pscommandpath"},
     nullptr,
     {"--%"}},
    {{"vbs"}, vbscript_code, {"execute", "executeglobal", "eval"}, {"scriptfullname"}},
    {{"js"},
     javascript_code,
     {"eval"},
     {"new function", "scriptfullname", "__filename"},
     nullptr,
     {"@cc_on", "@if", "@set", "<!--", "-->", "#!"}},
};

const Language* language_of(std::string_view extension) {
  const std::string lowered = text::ascii_lower(extension);
  for (const Language& language : kLanguages) {
    const Words& known = language.extensions;
    if (std::find(known.begin(), known.end(), lowered) != known.end()) return &language;
  }
  return nullptr;
}

/// Whether every second byte is zero, as in western text in UTF-16. Were it only nearly every one, an
/// interpreter that reads byte by byte might find a script where we see none.
bool is_western_utf16(std::string_view content) {
  if (content.size() < 4) return false;
  for (std::size_t i = 1; i < content.size(); i += 2) {
    if (content[i] != '\0') return false;
  }
  return true;
}

/// As valid UTF-8; nothing for what is no text. `changed` keeps the text when it isn't a part of the content.
std::optional<std::string_view> decode(std::string_view content, bool knows_encodings, std::string& changed) {
  if (knows_encodings) {
    if (content.starts_with("\xFF\xFE"))
      return changed = text::from_utf16(content.substr(2), text::Utf16::LowByteFirst);
    if (content.starts_with("\xFE\xFF"))
      return changed = text::from_utf16(content.substr(2), text::Utf16::HighByteFirst);
    if (content.starts_with("\xEF\xBB\xBF")) content.remove_prefix(3);
    if (is_western_utf16(content)) return changed = text::from_utf16(content, text::Utf16::LowByteFirst);
  }
  if (content.find('\0') != std::string_view::npos) return std::nullopt;
  if (text::is_valid_utf8(content)) return content;
  return changed = text::valid_utf8(content);
}

bool has_word(std::string_view text, std::string_view word) {
  const auto is_in_word = [](char c) {
    return text::is_ascii_letter_or_digit(c) || c == '$' || c == '-' || c == '_';
  };
  for (std::size_t at = text.find(word); at != std::string_view::npos; at = text.find(word, at + 1)) {
    const std::size_t end = at + word.size();
    if ((at == 0 || !is_in_word(text[at - 1])) && (end == text.size() || !is_in_word(text[end]))) return true;
  }
  return false;
}

/// Some interpreters end a line, and a comment with it, where others go on.
bool has_unclear_lines(std::string_view text) {
  for (std::size_t at = text.find('\r'); at != std::string_view::npos; at = text.find('\r', at + 1)) {
    if (!text.substr(at + 1).starts_with('\n')) return true;
  }
  return text.find("\u2028") != std::string_view::npos || text.find("\u2029") != std::string_view::npos;
}

bool holds_any(std::string_view lowered, const Words& texts) {
  return std::any_of(texts.begin(), texts.end(),
                     [&](std::string_view text) { return lowered.find(text) != std::string_view::npos; });
}

bool may_run_comments(const Language& language, std::string_view code) {
  const std::string lowered = text::ascii_lower(code);
  const auto holds_word = [&](std::string_view word) { return has_word(lowered, word); };
  return std::any_of(language.suspect_words.begin(), language.suspect_words.end(), holds_word) ||
         holds_any(lowered, language.suspect_texts) ||
         (language.is_suspect != nullptr && language.is_suspect(lowered));
}

}  // namespace

std::optional<std::string> code_only(std::string_view extension, std::string_view content) {
  const Language* language = language_of(extension);
  if (language == nullptr) return std::nullopt;
  std::string changed;
  const std::optional<std::string_view> text = decode(content, language->knows_encodings, changed);
  if (!text || has_unclear_lines(*text)) return std::nullopt;
  if (!language->unclear_texts.empty() && holds_any(text::ascii_lower(*text), language->unclear_texts))
    return std::nullopt;
  std::optional<std::string> code = language->code(*text);
  if (!code || may_run_comments(*language, *code)) return std::nullopt;
  return code;
}

}  // namespace engine::script_text
