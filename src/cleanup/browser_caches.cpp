/*
 * Measures and empties the caches of two browsers under the person's home. Scanning and cleaning
 * take the same path through known_caches, open_cache and for_each_file, and differ in the
 * callback, which adds up sizes or removes files. A cache that can't be opened yields no files
 * rather than an error.
 */
#include "cleanup/browser_caches.h"

#include <functional>
#include <utility>

#include "base/folder_entries.h"
#include "platform/folders.h"
#include "platform/held_folder.h"
#include "platform/mounts.h"

namespace cleanup {

namespace {

using platform::HeldFolder, platform::LinksOf;

struct Cache {
  std::string browser;
  std::string folder;
};

std::vector<Cache> known_caches() {
  const Result<std::filesystem::path> home = platform::home_folder();
  if (!home.ok()) return {};
  const std::string top = home->native();
  return {{"Google Chrome", top + "/.cache/google-chrome/Default/Cache"},
          {"Mozilla Firefox", top + "/.cache/mozilla/firefox"}};
}

/// People put caches into "/tmp", where another account may take a folder's place. One on another computer,
/// which may not answer, is none that fills this one's disk.
Result<HeldFolder> open_cache(const Cache& cache) {
  // Comes before the open, which could itself hang on a mount that doesn't answer.
  if (platform::leads_elsewhere(cache.folder)) return error::io(EREMOTE);
  return HeldFolder::open(cache.folder, LinksOf::PersonAndRoot);
}

/// Gives each file to `see` with its size, down to as many levels of folders. Follows no links.
void for_each_file(const Result<HeldFolder>& folder, const std::stop_token& stop,
                   const std::function<void(const std::filesystem::path&, uint64_t size)>& see,
                   int levels = 4) {
  // Takes a failed open as an empty folder, so callers needn't test it. With four levels, a file
  // in "a/b/c" below the cache is still seen, but one in "a/b/c/d" is not.
  if (levels == 0 || !folder.ok()) return;
  for (const auto& entry : FolderEntries(folder->itself())) {
    if (stop.stop_requested()) return;
    std::error_code vanished;
    // Must come before the folder test, which follows links and would lead the walk out of the
    // cache. The error code keeps an entry that vanished meanwhile from throwing.
    if (entry.is_symlink(vanished)) continue;
    if (entry.is_directory(vanished)) {
      for_each_file(folder->below(entry.path().filename()), stop, see, levels - 1);
      continue;
    }
    const auto facts = files::facts(entry.path(), files::Links::Refuse);
    if (facts.ok() && facts->is_regular) see(entry.path(), facts->size);
  }
}

}  // namespace

std::vector<BrowserData> scan_browser_data(const std::stop_token& stop) {
  std::vector<BrowserData> browsers;
  for (const Cache& cache : known_caches()) {
    BrowserData data{.browser = cache.browser};
    const Result<HeldFolder> folder = open_cache(cache);
    if (folder.ok()) {
      data.found = true;
      data.cache_paths = {cache.folder};
      // After a stop, the sum covers only the files seen until then.
      for_each_file(folder, stop, [&](const auto&, uint64_t size) { data.cache_size_bytes += size; });
    }
    browsers.push_back(std::move(data));
  }
  return browsers;
}

BrowserCleanupResult clean_browser_cache(const std::string& browser, const std::stop_token& stop) {
  BrowserCleanupResult result{.browser = browser};
  for (const Cache& cache : known_caches()) {
    if (cache.browser != browser) continue;
    for_each_file(open_cache(cache), stop, [&](const auto& file, uint64_t size) {
      // A file that can't be removed is counted as left, and the walk goes on to the next.
      const bool is_gone = files::remove(file).ok();
      ++(is_gone ? result.files_removed : result.files_left);
      (is_gone ? result.cleaned_bytes : result.bytes_left) += size;
    });
  }
  return result;
}

}  // namespace cleanup
