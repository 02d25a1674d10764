#pragma once

#include <stop_token>
#include <string>
#include <vector>

#include "base/record.h"

/// What browsers keep of the pages that were seen, and can fetch again.
namespace cleanup {

struct BrowserData {
  std::string browser;
  uint64_t cache_size_bytes = 0;
  std::vector<std::string> cache_paths;
  bool found = false;

  static constexpr auto fields = record::fields(
      record::field("browser", &BrowserData::browser),
      record::field("cache_size_bytes", &BrowserData::cache_size_bytes),
      record::field("cache_paths", &BrowserData::cache_paths), record::field("found", &BrowserData::found));
};

struct BrowserCleanupResult {
  std::string browser;
  uint64_t cleaned_bytes = 0;
  uint64_t files_removed = 0;
  uint64_t files_left = 0;
  uint64_t bytes_left = 0;

  static constexpr auto fields =
      record::fields(record::field("browser", &BrowserCleanupResult::browser),
                     record::field("cleaned_bytes", &BrowserCleanupResult::cleaned_bytes),
                     record::field("files_removed", &BrowserCleanupResult::files_removed),
                     record::field("files_left", &BrowserCleanupResult::files_left),
                     record::field("bytes_left", &BrowserCleanupResult::bytes_left));
};

/// The browsers that we know, there or not. None without a home.
std::vector<BrowserData> scan_browser_data(const std::stop_token& stop);

/// Deletes the files in a browser's cache, and leaves its folders. A name that we don't know cleans nothing.
BrowserCleanupResult clean_browser_cache(const std::string& browser, const std::stop_token& stop);

}  // namespace cleanup
