#pragma once

#include "cleanup/folder_walk.h"
#include "cleanup/found_file.h"

namespace cleanup {

/// Files with the same content.
struct DuplicateGroup {
  std::string id;
  uint64_t size_bytes = 0;
  /// The oldest first.
  std::vector<FoundFile> files;

  static constexpr auto fields = record::fields(record::field("id", &DuplicateGroup::id),
                                                record::field("size_bytes", &DuplicateGroup::size_bytes),
                                                record::field("files", &DuplicateGroup::files));
};

struct Duplicates {
  std::vector<std::string> roots;
  uint64_t min_bytes = 0;
  /// Those first that free the most when one copy stays.
  std::vector<DuplicateGroup> groups;
  /// Groups that are not listed.
  uint64_t more_groups = 0;
  Counts counts;
  /// There were more files than one search compares.
  bool cut = false;
  bool stopped = false;

  static constexpr auto fields = record::fields(
      record::field("roots", &Duplicates::roots), record::field("min_bytes", &Duplicates::min_bytes),
      record::field("groups", &Duplicates::groups), record::field("more_groups", &Duplicates::more_groups),
      record::flattened(&Duplicates::counts), record::field("cut", &Duplicates::cut),
      record::field("stopped", &Duplicates::stopped));
};

/// Finds files of at least `min_bytes` with the same content. It reads only those that share their size with
/// another, and whole only those that begin the same. A file that changes meanwhile is left out. When stopped
/// there are no groups.
Duplicates duplicates(const std::vector<std::filesystem::path>& roots, uint64_t min_bytes,
                      const SearchTerms& terms);

}  // namespace cleanup
