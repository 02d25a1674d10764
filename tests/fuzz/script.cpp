#include "base/text.h"
#include "engine/script_text.h"

/// The first byte picks the language. Code is never longer than its script, keeps the script's lines, and
/// differs from it in blanks alone.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  constexpr std::string_view kExtensions[] = {"bat", "ps1", "vbs", "js"};
  const std::string_view script(reinterpret_cast<const char*>(data) + 1, size - 1);
  const auto code = engine::script_text::code_only(kExtensions[data[0] % 4], script);
  if (!code || !text::is_valid_utf8(script) || script.find('\0') != std::string_view::npos) return 0;

  // Batch files know no mark of their encoding: it belongs to their first line.
  const bool is_batch = data[0] % 4 == 0;
  std::size_t in_script = !is_batch && script.starts_with("\xEF\xBB\xBF") ? 3 : 0;
  std::size_t in_code = 0;
  while (in_script < script.size() && in_code < code->size()) {
    const char32_t was = text::next_character(script, in_script);
    const char32_t is = text::next_character(*code, in_code);
    if (is != was && (is != ' ' || was == '\n' || was == '\r')) __builtin_trap();
  }
  if (in_script != script.size() || in_code != code->size()) __builtin_trap();
  return 0;
}
