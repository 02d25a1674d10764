#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>

#include "base/files.h"

namespace platform {

/// Who may do what with a file, and the person's own marks on it.
struct FileRights {
  uint32_t owner = 0;
  uint32_t group = 0;
  /// Permission bits alone.
  uint32_t mode = 0;
  /// By their names in the system; the access list is one of them.
  std::map<std::string, std::string> attributes;
};

/// Those of the file that has this name. A link has none: an Io error.
Result<FileRights> rights_of(const std::filesystem::path& file);

/// Gives them to a new file that is open for writing, as far as the system allows. Never gives anybody more
/// rights than they had.
void give_rights(const FileRights& rights, const OpenFile& file);

}  // namespace platform
