/*
 * Watches file events for the pattern of ransomware: many files of one folder changed or renamed
 * within seconds. hear() sorts each event into changes, renames or removals, and RecentFiles
 * counts distinct files per folder. At a threshold it returns the folder, mostly with its newest
 * files to examine, and ignores that folder until looked() brings the verdict. So the caller must
 * answer each folder that came with files, or it stays ignored.
 */
#include "monitors/ransomware_activity.h"

#include <algorithm>

#include "monitors/ransomware_names.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using platform::FileEventKind;

constexpr auto kWindow = 10s;
// Counted per folder and within kWindow: the 20th changed file or the 10th renamed one has the
// folder examined, while three with a ransom extension are enough alone.
constexpr std::size_t kManyChanges = 20;
constexpr std::size_t kManyRenames = 10;
constexpr std::size_t kManyRansomRenames = 3;
constexpr std::size_t kFilesToCheck = 12;
/// Ransomware may write its copies into a folder of tools while the originals vanish elsewhere.
constexpr auto kAfterRemoval = 2s;
constexpr auto kQuiet = 30s;

}  // namespace

std::size_t RecentFiles::note(const std::filesystem::path& file, Moment now) {
  auto& files = folders_[file.parent_path()];
  // Keyed by path, so a file saved 50 times counts once, with its latest time.
  files[file] = now;
  std::erase_if(files, [&](const auto& known) { return now - known.second >= kWindow; });
  return files.size();
}

std::vector<std::filesystem::path> RecentFiles::newest(const std::string& folder) const {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return {};
  std::vector<std::pair<std::string, Moment>> files(found->second.begin(), found->second.end());
  std::ranges::sort(files, std::greater(), &std::pair<std::string, Moment>::second);
  // The smaller of both sizes, so that the list is cut to 12 but never filled up with empty paths.
  files.resize(std::min(files.size(), kFilesToCheck));
  std::vector<std::filesystem::path> paths;
  for (auto& [path, when] : files) paths.emplace_back(std::move(path));
  return paths;
}

void RecentFiles::drop_old(Moment now) {
  std::erase_if(folders_, [&](const auto& folder) {
    return std::ranges::all_of(folder.second, [&](const auto& file) { return now - file.second >= kWindow; });
  });
}

std::optional<SuspiciousFolder> ActivityTracker::hear(const platform::FileEvent& event, Moment now) {
  const std::filesystem::path folder = event.path.parent_path();
  drop_old(now);
  if (event.kind == FileEventKind::Removed || event.kind == FileEventKind::RenamedFrom) {
    // A removal in a program's own folder is ordinary and must not make changes there count.
    if (!is_kept_by_a_program(folder, protected_)) last_removal_ = now;
    return std::nullopt;
  }
  if (is_left_alone(folder, now)) return std::nullopt;
  const bool is_rename = event.kind == FileEventKind::RenamedTo || event.kind == FileEventKind::MovedIn;
  const bool is_ransom_copy = event.kind == FileEventKind::Created && has_ransom_extension(event.path);
  // A new file with a ransom extension counts as a rename: the encrypted copy may be written
  // beside the original instead of replacing its name.
  return is_rename || is_ransom_copy ? hear_rename(event.path, now) : hear_change(event.path, now);
}

std::optional<SuspiciousFolder> ActivityTracker::hear_change(const std::filesystem::path& file, Moment now) {
  // counts() comes first, so that files which don't count are not noted either.
  if (!counts(file, now) || changes_.note(file, now) < kManyChanges) return std::nullopt;
  const std::string folder = file.parent_path();
  checking_.insert(folder);
  return SuspiciousFolder{folder, changes_.newest(folder)};
}

std::optional<SuspiciousFolder> ActivityTracker::hear_rename(const std::filesystem::path& file, Moment now) {
  const std::string folder = file.parent_path();
  // This holds in folders that programs keep, too, as counts() is not asked. The first two such
  // files fall through and are noted as ordinary renames as well.
  if (has_ransom_extension(file) && ransom_renames_.note(file, now) >= kManyRansomRenames) {
    alerted_.insert(folder);
    // No files to examine: the names are proof enough, and the folder is marked as alerted at
    // once, without waiting for looked().
    return SuspiciousFolder{folder, {}};
  }
  if (!counts(file, now) || renames_.note(file, now) < kManyRenames) return std::nullopt;
  checking_.insert(folder);
  return SuspiciousFolder{folder, renames_.newest(folder)};
}

void ActivityTracker::looked(const std::filesystem::path& folder, bool is_encrypted, Moment now) {
  checking_.erase(folder);
  changes_.forget(folder);
  renames_.forget(folder);
  // An encrypted folder stays in alerted_ and is not told again. Any other rests for 30 seconds:
  // looked at in second 100, its events count again from second 130.
  if (is_encrypted) alerted_.insert(folder);
  else quiet_until_[folder] = now + kQuiet;
}

/// In a folder that a program keeps, thousands of files change at every build.
bool ActivityTracker::counts(const std::filesystem::path& file, Moment now) const {
  // With a removal at second 100, changes in a program's folder count until just before second
  // 102.
  return !is_kept_by_a_program(file.parent_path(), protected_) || is_named_like_a_document(file) ||
         (last_removal_ && now - *last_removal_ < kAfterRemoval);
}

bool ActivityTracker::is_left_alone(const std::string& folder, Moment now) {
  const auto quiet = quiet_until_.find(folder);
  // The time is compared because a rest that is over may still be listed until drop_old() next
  // clears up.
  return alerted_.contains(folder) || checking_.contains(folder) ||
         (quiet != quiet_until_.end() && now < quiet->second);
}

/// Over weeks, files change in very many folders.
void ActivityTracker::drop_old(Moment now) {
  // Runs at each event but sweeps at most once in 10 seconds, so a burst of events doesn't walk
  // through every folder each time.
  if (now - dropped_old_at_ < kWindow) return;
  dropped_old_at_ = now;
  for (RecentFiles* files : {&changes_, &renames_, &ransom_renames_}) files->drop_old(now);
  std::erase_if(quiet_until_, [&](const auto& quiet) { return now >= quiet.second; });
}

}  // namespace monitors
