#include "cleanup/browser_caches.h"

#include <cstdlib>
#include <functional>
#include <utility>

#include "base/files.h"
#include "base/folder_entries.h"

namespace cleanup {

namespace {

struct Cache {
  std::string browser;
  std::string folder;
};

std::vector<Cache> known_caches() {
  const char* const home = std::getenv("HOME");
  if (home == nullptr) return {};
  const std::string top = home;
  return {{"Google Chrome", top + "/.cache/google-chrome/Default/Cache"},
          {"Mozilla Firefox", top + "/.cache/mozilla/firefox"}};
}

/// Gives each file to `see` with its size, down to as many levels of folders. Follows no links.
void for_each_file(const std::filesystem::path& folder, int levels, const std::stop_token& stop,
                   const std::function<void(const std::filesystem::path&, uint64_t size)>& see) {
  if (levels == 0) return;
  for (const auto& entry : FolderEntries(folder)) {
    if (stop.stop_requested()) return;
    std::error_code vanished;
    if (entry.is_symlink(vanished)) continue;
    if (entry.is_directory(vanished)) for_each_file(entry.path(), levels - 1, stop, see);
    if (!entry.is_regular_file(vanished)) continue;
    if (const auto facts = files::facts(entry.path(), files::Links::Refuse); facts.ok()) {
      see(entry.path(), facts->size);
    }
  }
}

constexpr int kLevels = 4;

}  // namespace

std::vector<BrowserData> scan_browser_data(const std::stop_token& stop) {
  std::vector<BrowserData> browsers;
  for (const auto& [browser, folder] : known_caches()) {
    BrowserData data{.browser = browser};
    if (files::facts(folder).ok()) {
      data.found = true;
      data.cache_paths = {folder};
      for_each_file(folder, kLevels, stop,
                    [&](const auto&, uint64_t size) { data.cache_size_bytes += size; });
    }
    browsers.push_back(std::move(data));
  }
  return browsers;
}

BrowserCleanupResult clean_browser_cache(const std::string& browser, const std::stop_token& stop) {
  BrowserCleanupResult result{.browser = browser};
  for (const Cache& cache : known_caches()) {
    if (cache.browser != browser) continue;
    for_each_file(cache.folder, kLevels, stop, [&](const auto& file, uint64_t size) {
      const bool is_gone = files::remove(file).ok();
      ++(is_gone ? result.files_removed : result.files_left);
      (is_gone ? result.cleaned_bytes : result.bytes_left) += size;
    });
  }
  return result;
}

}  // namespace cleanup
