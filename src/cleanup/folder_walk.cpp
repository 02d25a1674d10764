/*
 * Walks folders depth first without recursion and hands each regular file to the caller.
 * folders_among() sorts out the roots, and the good ones start a stack from which one folder at a
 * time is taken, listed and replaced by its subfolders. Roots are counted when they are turned
 * away, but kept or distant folders further down are passed over uncounted.
 */
#include "cleanup/folder_walk.h"

#include <algorithm>

#include "base/folder_entries.h"
#include "platform/mounts.h"

namespace cleanup {

namespace {

namespace fs = std::filesystem;

/// The last one is looked through first.
std::vector<fs::path> folders_among(const std::vector<fs::path>& roots, const recycle::Protected& kept,
                                    Counts& counts) {
  std::vector<fs::path> folders;
  // Backwards, because the stack is emptied from its end: the first root given is then walked
  // first.
  for (auto root = roots.rbegin(); root != roots.rend(); ++root) {
    if (platform::leads_elsewhere(*root)) {
      ++counts.not_read;
      continue;
    }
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
  std::vector<fs::path> waiting = folders_among(roots, terms.kept, counts);
  while (!waiting.empty() && !terms.stop.stop_requested()) {
    const fs::path folder = std::move(waiting.back());
    waiting.pop_back();
    const auto first_below = static_cast<std::ptrdiff_t>(waiting.size());
    FolderEntries entries(folder);
    if (!entries.listed().ok()) {
      ++counts.not_read;
      continue;
    }
    for (const auto& entry : entries) {
      if (terms.stop.stop_requested()) break;
      std::error_code vanished;
      const fs::path& path = entry.path();
      // Links are sorted out first, since the two tests below would follow them.
      if (entry.is_symlink(vanished)) {
        ++counts.left_out;
      } else if (entry.is_regular_file(vanished)) {
        const auto facts = files::facts(path, files::Links::Refuse);
        // The entry may have been replaced since the folder was listed, so its kind is checked
        // again.
        if (!facts.ok() || !facts->is_regular) continue;
        ++counts.looked_at;
        if (!see(path, *facts)) return counts;
      } else if (entry.is_directory(vanished) && !platform::is_real_place_distant(path) &&
                 !terms.kept.holds(path.native())) {
        waiting.push_back(path);
      }
    }
    // Sorts only what this folder added, in descending order: a, b, c lie as c, b, a, and a is
    // taken next. Folders that already waited keep their places.
    std::sort(waiting.begin() + first_below, waiting.end(), std::greater());
    terms.tell({.files = counts.looked_at, .folder = folder});
  }
  return counts;
}

}  // namespace cleanup
