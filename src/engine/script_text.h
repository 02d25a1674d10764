#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Rules shall not fire on what stands only in a script's comments.
namespace engine::script_text {

/// The text of a batch, PowerShell, VBScript or JavaScript file in UTF-8, with a blank for every character of
/// a comment; lines and letter case stay. `extension` comes without its dot.
///
/// Nothing for every other file and whenever in doubt: for what is no text, a script that can't be taken
/// apart with certainty, and one that runs text or reads its own file, so that a comment may be executed
/// after all.
std::optional<std::string> code_only(std::string_view extension, std::string_view content);

}  // namespace engine::script_text
