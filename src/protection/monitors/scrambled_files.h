#pragma once

#include <filesystem>
#include <optional>
#include <vector>

namespace monitors {

/// Whether the file's beginning looks like random bytes and like no known format, as encrypted content does.
/// Nothing when there is too little to tell, or it can't be read. Only regular files are opened, and links
/// are not followed.
std::optional<bool> is_scrambled(const std::filesystem::path& file);

/// Whether at least two thirds of those that give an answer are, and at least four do.
bool most_are_scrambled(const std::vector<std::filesystem::path>& files);

/// For files with ransomware's extensions: whether at least three look like random bytes, whatever they begin
/// with.
bool some_look_random(const std::vector<std::filesystem::path>& files);

}  // namespace monitors
