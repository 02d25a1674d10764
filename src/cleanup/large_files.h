#pragma once

#include "cleanup/folder_walk.h"
#include "cleanup/found_file.h"

namespace cleanup {

struct LargeFiles {
  std::string root;
  uint64_t min_bytes = 0;
  /// The biggest first.
  std::vector<FoundFile> files;
  /// Files that are large enough and not listed.
  uint64_t more = 0;
  Counts counts;
  bool stopped = false;

  static constexpr auto fields = record::fields(
      record::field("root", &LargeFiles::root), record::field("min_bytes", &LargeFiles::min_bytes),
      record::field("files", &LargeFiles::files), record::field("more", &LargeFiles::more),
      record::flattened(&LargeFiles::counts), record::field("stopped", &LargeFiles::stopped));
};

/// The `limit` biggest files of at least `min_bytes`. When stopped, those found so far.
LargeFiles large_files_up_to(const std::filesystem::path& root, uint64_t min_bytes, std::size_t limit,
                             const SearchTerms& terms);

}  // namespace cleanup
