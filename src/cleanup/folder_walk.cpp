#include "cleanup/folder_walk.h"

#include <algorithm>

#include "cleanup/folder_entries.h"
#include "platform/mounts.h"

namespace cleanup {

namespace {

namespace fs = std::filesystem;

/// The last one is looked through first.
std::vector<fs::path> folders_among(const std::vector<fs::path>& roots, const recycle::Protected& kept,
                                    Counts& counts) {
  std::vector<fs::path> folders;
  for (auto root = roots.rbegin(); root != roots.rend(); ++root) {
    std::error_code unreadable;
    const fs::file_type type = fs::symlink_status(*root, unreadable).type();
    if (type == fs::file_type::none || type == fs::file_type::not_found) ++counts.not_read;
    else if (type != fs::file_type::directory || kept.holds(root->native())) ++counts.left_out;
    else folders.push_back(*root);
  }
  return folders;
}

}  // namespace

Counts walk(const std::vector<fs::path>& roots, const SearchTerms& terms,
            const std::function<bool(const fs::path&, const files::Facts&)>& see) {
  Counts counts;
  const std::set<std::string> elsewhere = platform::mounts_without_disk().value_or({});
  std::vector<fs::path> waiting = folders_among(roots, terms.kept, counts);
  bool goes_on = true;
  while (!waiting.empty() && !terms.stop.stop_requested()) {
    const fs::path folder = std::move(waiting.back());
    waiting.pop_back();
    const auto first_below = static_cast<std::ptrdiff_t>(waiting.size());
    const bool listed = for_each_entry(folder, terms.stop, [&](const fs::directory_entry& entry) {
      std::error_code vanished;
      const fs::path& path = entry.path();
      if (!goes_on) return;
      if (entry.is_symlink(vanished)) {
        ++counts.left_out;
      } else if (entry.is_regular_file(vanished)) {
        const auto facts = files::facts(path, files::Links::Refuse);
        if (!facts.ok() || !facts->is_regular) return;
        ++counts.looked_at;
        goes_on = see(path, *facts);
      } else if (entry.is_directory(vanished) && !elsewhere.contains(path.native()) &&
                 !terms.kept.holds(path.native())) {
        waiting.push_back(path);
      }
    });
    if (!goes_on) break;
    if (!listed) {
      ++counts.not_read;
      continue;
    }
    std::sort(waiting.begin() + first_below, waiting.end(), std::greater());
    terms.tell({.files = counts.looked_at, .folder = folder});
  }
  return counts;
}

}  // namespace cleanup
