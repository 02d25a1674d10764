/*
 * Measures how full drives are and which folders directly under a root hold the most bytes. Both
 * calls turn the platform's space figures into a DiskUsage through usage(). The analysis then goes
 * one level down and adds up the files in each folder that is neither a link nor another mount
 * point.
 */
#include "cleanup/drives.h"

#include <algorithm>

#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/mounts.h"

namespace cleanup {

namespace {

DiskUsage usage(std::string drive, const platform::Space& space) {
  // A size of 0 would divide by zero, so it gives 0 %. With 50 of 200 bytes used the share is
  // 0.25, which becomes 25 %.
  const double share =
      space.total == 0 ? 0 : static_cast<double>(space.used()) / static_cast<double>(space.total);
  return {std::move(drive), space.total, space.used(), space.free, share * 100, {}};
}

uint64_t size_of_files_in(const std::filesystem::path& folder, const std::stop_token& stop) {
  uint64_t size = 0;
  for (const auto& entry : FolderEntries(folder)) {
    if (stop.stop_requested()) break;
    std::error_code vanished;
    // Links go first because is_regular_file() follows them.
    if (entry.is_symlink(vanished) || !entry.is_regular_file(vanished)) continue;
    if (const auto facts = files::facts(entry.path(), files::Links::Refuse); facts.ok()) size += facts->size;
  }
  return size;
}

}  // namespace

std::vector<DiskUsage> list_drives() {
  std::vector<DiskUsage> drives;
  for (const platform::Drive& drive : platform::drives())
    drives.push_back(usage(drive.mounted_at, drive.space));
  return drives;
}

DiskUsage analyze_disk(const std::string& root, const std::stop_token& stop) {
  constexpr std::size_t kMostFolders = 15;
  const std::optional<platform::Space> space = platform::drive_space(root);
  DiskUsage analysed = usage(root, space.value_or(platform::Space()));
  if (!space) return analysed;  // another computer's folder may never answer
  const std::set<std::string> elsewhere = platform::mount_points().elsewhere;
  std::vector<FolderSize>& folders = analysed.top_folders;
  for (const auto& entry : FolderEntries(root)) {
    if (stop.stop_requested()) break;
    std::error_code vanished;
    const std::filesystem::path& path = entry.path();
    // The path is compared with the mount points before the entry is asked anything.
    if (elsewhere.contains(path.lexically_normal()) || entry.is_symlink(vanished)) continue;
    if (!entry.is_directory(vanished)) continue;
    // A stop in the middle of a folder leaves it listed with the bytes added up so far.
    const uint64_t size = size_of_files_in(path, stop);
    if (size > 0) folders.push_back({path, path.filename(), size});
  }
  std::ranges::stable_sort(folders, std::greater(), &FolderSize::size_bytes);
  if (folders.size() > kMostFolders) folders.resize(kMostFolders);
  return analysed;
}

}  // namespace cleanup
