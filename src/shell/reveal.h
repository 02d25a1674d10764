#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/result.h"

/// Showing where files lie. Pages name what they show by a kind and an id, and only what was listed to them
/// is shown.
namespace reveal {

/// Whether this is a whole path on a drive, such as "C:\\Users\\a.txt".
bool is_local(std::string_view path);

/// The path with the values of environment variables in the place of their names, such as "%HOME%/x". A name
/// that stands for nothing stays.
std::string expand_variables(std::string_view path);

/// Shows the folder of a path, or the nearest one above it that is left. Fails with a sentence for the
/// person; on this system always.
Result<> open(std::string_view path);

using Listed = std::unordered_map<std::string, std::string>;
/// Keeps the ids and paths that a page lists now, in place of those of before.
void remember(std::string_view kind, Listed paths);
std::optional<std::string> listed(std::string_view kind, std::string_view id);

}  // namespace reveal
