/*
 * Counts the regular files below a folder that belong to the account this program runs as, and
 * adds up their sizes on disk. Folders still to be read wait on a stack; links and whatever is
 * mounted further down are left out. `go_on` is asked before each folder and each entry, and when
 * it declines, the sums so far are returned with false behind them.
 */
#include "platform/own_files.h"

#include <unistd.h>
#include <vector>

#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/mounts.h"

namespace platform {

OwnFiles count_own_files(const std::filesystem::path& folder, const std::function<bool()>& go_on) {
  const MountPoints mounted = mount_points();
  const auto is_mounted = [&](const std::string& path) {
    return mounted.here.contains(path) || mounted.elsewhere.contains(path);
  };
  std::error_code missing;
  // Mount points are compared as text, so the walk must start from a path without links.
  std::vector<std::filesystem::path> waiting = {std::filesystem::canonical(folder, missing)};
  OwnFiles found;
  while (!waiting.empty()) {
    if (!go_on()) return {found.count, found.size, false};
    const std::filesystem::path next = std::move(waiting.back());
    waiting.pop_back();
    for (const auto& entry : FolderEntries(next)) {
      if (!go_on()) return {found.count, found.size, false};
      std::error_code vanished;
      // Before anything is asked of it: what is mounted there may never answer.
      if (entry.is_symlink(vanished) || is_mounted(entry.path())) continue;
      if (entry.is_directory(vanished)) waiting.push_back(entry.path());
      if (!entry.is_regular_file(vanished)) continue;
      // The entry may have been replaced since the checks above, so kind and owner are judged once
      // more from these facts.
      const auto facts = files::facts(entry.path(), files::Links::Refuse);
      if (!facts.ok() || !facts->is_regular || facts->owner != ::geteuid()) continue;
      ++found.count;
      found.size += facts->on_disk.bytes;
    }
  }
  return found;
}

}  // namespace platform
