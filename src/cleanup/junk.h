#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/clock.h"
#include "base/record.h"

/// Old temporary files and logs that nobody needs. They are deleted for good.
namespace cleanup {

/// Where they lie. Only what lies directly in these folders is listed.
struct JunkFolders {
  std::vector<std::filesystem::path> temporary;
  /// Only logs are junk there.
  std::vector<std::filesystem::path> logs;

  static JunkFolders of_this_computer();
};

struct JunkFile {
  std::string path;
  uint64_t size_bytes = 0;
  /// "Temporary Files" or "Log Files"
  std::string category;
  uint64_t file_count = 1;
  bool folder = false;

  static constexpr auto fields = record::fields(
      record::field("path", &JunkFile::path), record::field("size_bytes", &JunkFile::size_bytes),
      record::field("category", &JunkFile::category), record::field("file_count", &JunkFile::file_count),
      record::field("folder", &JunkFile::folder));
};

struct JunkCategory {
  std::string name;
  uint64_t file_count = 0;
  uint64_t size_bytes = 0;
  uint64_t folder_count = 0;

  static constexpr auto fields = record::fields(record::field("name", &JunkCategory::name),
                                                record::field("file_count", &JunkCategory::file_count),
                                                record::field("size_bytes", &JunkCategory::size_bytes),
                                                record::field("folder_count", &JunkCategory::folder_count));
};

/// What can't be told here, as files in use, counts as nothing.
struct JunkSummary {
  uint64_t total_files = 0;
  uint64_t total_size_bytes = 0;
  /// The largest first.
  std::vector<JunkCategory> categories;
  std::vector<JunkFile> files;
  uint64_t in_use_files = 0;
  uint64_t in_use_bytes = 0;
  uint64_t in_use_folders = 0;
  uint64_t in_use_folder_bytes = 0;
  /// Of files that changed within the last day.
  uint64_t recent_bytes = 0;
  uint64_t folders_not_checked = 0;

  static constexpr auto fields = record::fields(
      record::field("total_files", &JunkSummary::total_files),
      record::field("total_size_bytes", &JunkSummary::total_size_bytes),
      record::field("categories", &JunkSummary::categories), record::field("files", &JunkSummary::files),
      record::field("in_use_files", &JunkSummary::in_use_files),
      record::field("in_use_bytes", &JunkSummary::in_use_bytes),
      record::field("in_use_folders", &JunkSummary::in_use_folders),
      record::field("in_use_folder_bytes", &JunkSummary::in_use_folder_bytes),
      record::field("recent_bytes", &JunkSummary::recent_bytes),
      record::field("folders_not_checked", &JunkSummary::folders_not_checked));
};

/// Lists what a clean would delete. Files in use are among it.
JunkSummary scan_junk_files(const JunkFolders& folders, times::Time now, const std::stop_token& stop);

struct CleanTally {
  uint64_t files_cleaned = 0;
  uint64_t bytes_freed = 0;
  uint64_t files_left = 0;
  uint64_t bytes_left = 0;

  static constexpr auto fields = record::fields(record::field("files_cleaned", &CleanTally::files_cleaned),
                                                record::field("bytes_freed", &CleanTally::bytes_freed),
                                                record::field("files_left", &CleanTally::files_left),
                                                record::field("bytes_left", &CleanTally::bytes_left));
};

/// Deletes those of the files that are junk now, whatever they were when somebody listed them. Tells how far
/// it is at most every 100 ms, and at last what it gives. Ends early when `stop` is requested.
CleanTally clean_junk_files(const std::vector<std::string>& paths, const JunkFolders& folders,
                            const Clock& clock, const std::stop_token& stop,
                            const std::function<void(const CleanTally&)>& tell);

}  // namespace cleanup
