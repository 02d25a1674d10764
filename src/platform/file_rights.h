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

/// Whether this account may remove this file, or put another in its place. A failure tells why not.
Result<> may_replace(const std::filesystem::path& file);

/// What a file with these rights gets when it comes back as this new one, which belongs to the person. So
/// only what was the person's before may be written by others: a file of their making could mislead programs
/// that trust its owner.
FileRights rights_of_restored(const FileRights& before, const OpenFile& target);

/// The same rights, but for other accounts only those that `limit` gives them, too.
FileRights limited_for_others(const FileRights& rights, const FileRights& limit);

/// Gives them to a new file that is open for writing, as far as the system allows, in place of what it got
/// from its folder. Never gives anybody more rights than they had.
void give_rights(const FileRights& rights, const OpenFile& file);

}  // namespace platform
