/*
 * Sums up the stored versions from one of two sources. backup_status asks the protection service
 * for its list when the link is delegated; without that, or when the call fails, count_backups
 * walks the folder. Either way a set counts the distinct files, while versions, bytes and the
 * latest time add up as the items pass.
 */
#include "performance/backup_status.h"

#include <algorithm>
#include <set>

#include "backups/backup_index.h"
#include "backups/kept_version.h"
#include "base/files.h"
#include "base/folder_entries.h"
#include "platform/file_times.h"

namespace performance {

namespace fs = std::filesystem;
using backups::KeptVersion;

BackupStatusInfo count_backups(const fs::path& folder, times::Time deadline, const std::stop_token& stop) {
  BackupStatusInfo status;
  std::error_code missing;
  if (!fs::is_directory(folder, missing)) return status;

  std::set<fs::path> backed_up;
  std::optional<times::Time> latest;
  const auto count = [&](const fs::path& file, const files::Facts& facts) {
    status.total_size_bytes += facts.size;
    const fs::path below = file.lexically_relative(folder);
    // The list of the versions is no version, nor is the note of whose they are.
    if (!below.has_parent_path() || below.filename() == backups::kPathNote) return;
    // The first folder below the root stands for the file: "a/1" and "a/2" are two versions of one
    // file.
    backed_up.insert(*below.begin());
    ++status.versions;
    // An empty optional is less than any time, so the first version sets the value.
    latest = std::max(latest, std::optional(platform::created(file).value_or(facts.modified)));
  };
  for (std::vector<fs::path> folders = {folder}; !folders.empty();) {
    FolderEntries entries(folders.back());
    folders.pop_back();
    for (const auto& entry : entries) {
      if (times::now() > deadline || stop.stop_requested()) {
        status.complete = false;
        // The break leaves only the inner loop; emptying the list ends the outer one.
        folders.clear();
        break;
      }
      std::error_code gone;
      // Does not follow links, so a link is neither walked into nor counted, and a ring of links
      // cannot keep the walk going.
      const fs::file_type type = entry.symlink_status(gone).type();
      if (type == fs::file_type::directory) folders.push_back(entry.path());
      if (type != fs::file_type::regular) continue;
      const auto facts = files::facts(entry.path(), files::Links::Refuse);
      if (facts.ok()) count(entry.path(), *facts);
      else status.complete = false;
    }
    if (!entries.listed().ok()) status.complete = false;
  }
  status.files_backed_up = backed_up.size();
  if (latest) status.latest_backup_at = times::rfc3339(*latest);
  return status;
}

BackupStatusInfo backup_status(const fs::path& folder, protection_service::ServiceLink& link,
                               const std::stop_token& stop) {
  // A lambda, so that the five seconds start with the walk and not before the wait for the
  // service.
  const auto ours = [&] { return count_backups(folder, times::now() + std::chrono::seconds(5), stop); };
  if (!link.delegated()) return ours();
  const auto kept = link.call<std::vector<KeptVersion>>({"backup_list"});
  if (!kept.ok()) return ours();

  BackupStatusInfo status{.versions = kept->size()};
  std::set<std::string> backed_up;
  for (const KeptVersion& version : *kept) {
    backed_up.insert(version.original_path);
    status.total_size_bytes += version.size_bytes;
    // Compares text, which finds the latest only as long as the times share one format and time
    // zone.
    status.latest_backup_at = std::max(status.latest_backup_at, std::optional(version.backed_up_at));
  }
  status.files_backed_up = backed_up.size();
  return status;
}

}  // namespace performance
