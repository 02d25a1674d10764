/*
 * Walks the folders under one root and keeps only the biggest files seen so far, so memory grows
 * with the limit and not with the number of files. Each new file may push out the smallest one
 * kept, and the survivors are then listed by size.
 */
#include "cleanup/large_files.h"

#include <set>
#include <tuple>

namespace cleanup {

LargeFiles large_files_up_to(const std::filesystem::path& root, uint64_t min_bytes, std::size_t limit,
                             const SearchTerms& terms) {
  LargeFiles found{.root = root, .min_bytes = min_bytes};
  // Ordered by size first, so begin() is the smallest. With limit 2 and sizes 5, 9, 7, the third
  // file makes three entries, 5 is dropped, `more` becomes 1, and 9 and 7 stay.
  std::set<std::tuple<uint64_t, std::filesystem::path, times::Time>> biggest;
  found.counts = walk({root}, terms, [&](const auto& path, const files::Facts& facts) {
    if (facts.size < min_bytes) return true;
    biggest.emplace(facts.size, path, facts.modified);
    if (biggest.size() > limit) {
      biggest.erase(biggest.begin());
      ++found.more;
    }
    return true;
  });
  for (const auto& [size, path, modified] : biggest) {
    found.files.push_back(FoundFile::make(path, size, modified));
  }
  // The sizes are swapped between the sides and the paths are not: bigger files come first, and
  // equal sizes go by path from A on.
  std::ranges::sort(found.files, [](const FoundFile& a, const FoundFile& b) {
    return std::tie(b.size_bytes, a.path) < std::tie(a.size_bytes, b.path);
  });
  found.stopped = terms.stop.stop_requested();
  return found;
}

}  // namespace cleanup
