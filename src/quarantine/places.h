#pragma once

#include <optional>

#include "quarantine/vault.h"

/// The names under which a restored file can stand.
namespace quarantine {

/// The file's old path or, where something stands by now, the first free one of "name (restored).ext",
/// "name (restored 2).ext" and so on.
std::filesystem::path free_place(const std::filesystem::path& path);

/// Whether the file's content stands at this path. Then it is on the disk, and needs no other copy.
bool stands_at(const std::filesystem::path& path, const QuarantinedFile& file);

/// The first of these names where it stands; nothing when it is nowhere.
std::optional<std::filesystem::path> where_it_stands(const QuarantinedFile& file);

/// What the file is called in `place`'s folder until it is whole.
std::filesystem::path unfinished_name(const std::filesystem::path& place, std::string_view id);

}  // namespace quarantine
