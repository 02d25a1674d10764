#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "base/files.h"

namespace platform {

/// Who may do what with a file, and the person's own marks on it.
struct FileRights {
  /// The accounts' numbers. Where they aren't known, a file gets the person's own.
  std::optional<uint32_t> owner, group;
  /// Permission bits alone.
  uint32_t mode = 0;
  /// By their names in the system; the access list is one of them.
  std::map<std::string, std::string> attributes;
};

Result<FileRights> rights_of(const OpenFile& file);

/// Whether this account may put another file in this one's place.
bool may_replace(const std::filesystem::path& file);

/// Gives them to a new file that is open for writing, as far as the system allows, in place of what it got
/// from its folder. Never gives anybody more rights than they had.
void give_rights(const FileRights& rights, const OpenFile& file);

}  // namespace platform
