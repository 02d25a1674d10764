#pragma once

#include <filesystem>
#include <optional>

namespace monitors {

/// Whether the file's beginning looks like random bytes and like no known format, as encrypted content does.
/// Nothing when there is too little to tell, or it can't be read. Only regular files are opened, and links
/// are not followed.
std::optional<bool> is_scrambled(const std::filesystem::path& file);

/// The same for a file with an extension of ransomware's, whatever it begins with.
std::optional<bool> looks_random(const std::filesystem::path& file);

}  // namespace monitors
