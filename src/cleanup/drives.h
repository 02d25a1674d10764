#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <vector>

#include "base/record.h"

namespace cleanup {

struct FolderSize {
  std::string path;
  std::string name;
  uint64_t size_bytes = 0;

  static constexpr auto fields =
      record::fields(record::field("path", &FolderSize::path), record::field("name", &FolderSize::name),
                     record::field("size_bytes", &FolderSize::size_bytes));
};

/// A drive, or a folder that was analysed.
struct DiskUsage {
  /// Where the drive is mounted, or the folder.
  std::string drive;
  uint64_t total_bytes = 0;
  uint64_t used_bytes = 0;
  uint64_t free_bytes = 0;
  double usage_percent = 0;
  /// Only after an analysis.
  std::vector<FolderSize> top_folders;

  static constexpr auto fields = record::fields(record::field("drive", &DiskUsage::drive),
                                                record::field("total_bytes", &DiskUsage::total_bytes),
                                                record::field("used_bytes", &DiskUsage::used_bytes),
                                                record::field("free_bytes", &DiskUsage::free_bytes),
                                                record::field("usage_percent", &DiskUsage::usage_percent),
                                                record::field("top_folders", &DiskUsage::top_folders));
};

std::vector<DiskUsage> list_drives();

/// The 15 folders in `root` with the most bytes in files that lie directly in them, and the room around them.
/// It looks no deeper, so that it takes no time. Gives what it has when `stop` is requested.
DiskUsage analyze_disk(const std::string& root, const std::stop_token& stop);

}  // namespace cleanup
