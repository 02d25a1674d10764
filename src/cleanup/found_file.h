#pragma once

#include <filesystem>
#include <string>

#include "base/files.h"
#include "base/record.h"

namespace cleanup {

/// A file that a search lists. Pages name it by its id.
struct FoundFile {
  /// Made from every byte of the path: no two files share one.
  std::string id;
  std::string path;
  std::string name;
  std::string folder;
  uint64_t size_bytes = 0;
  std::string modified;
  times::Time modified_at;

  static FoundFile make(const std::filesystem::path& path, uint64_t size, times::Time modified_at);
  /// Whether the file at this path still looks as it did when it was found.
  bool unchanged() const;

  static constexpr auto fields = record::fields(
      record::field("id", &FoundFile::id), record::field("path", &FoundFile::path),
      record::field("name", &FoundFile::name), record::field("folder", &FoundFile::folder),
      record::field("size_bytes", &FoundFile::size_bytes), record::field("modified", &FoundFile::modified));
};

}  // namespace cleanup
