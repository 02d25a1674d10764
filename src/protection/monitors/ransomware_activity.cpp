#include "protection/monitors/ransomware_activity.h"

#include <algorithm>

#include "protection/monitors/ransomware_names.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using platform::FileEventKind;

constexpr auto kWindow = 10s;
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
  files[file] = now;
  std::erase_if(files, [&](const auto& known) { return now - known.second >= kWindow; });
  return files.size();
}

std::vector<std::filesystem::path> RecentFiles::newest(const std::string& folder) const {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return {};
  std::vector<std::pair<std::string, Moment>> files(found->second.begin(), found->second.end());
  std::ranges::sort(files, std::greater(), &std::pair<std::string, Moment>::second);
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
  if (event.kind == FileEventKind::Found || event.kind == FileEventKind::FolderRenamed) return std::nullopt;
  const std::filesystem::path folder = event.path.parent_path();
  drop_old(now);
  if (event.kind == FileEventKind::Removed || event.kind == FileEventKind::RenamedFrom) {
    harmless_by_name_.erase(event.path);
    // Browsers delete their journals and locks all the time, and fill their caches beside them.
    if (is_named_like_a_document(event.path) && !is_kept_by_a_program(folder, protected_))
      last_removal_ = now;
    return std::nullopt;
  }
  if (alerted_.contains(folder)) return std::nullopt;
  const bool is_rename = event.kind == FileEventKind::RenamedTo || event.kind == FileEventKind::MovedIn;
  const bool is_new_name = is_rename || event.kind == FileEventKind::Created;
  const bool is_ransom_name =
      (is_new_name && has_ransom_extension(event.path)) || harmless_by_name_.contains(event.path);
  if (is_ransom_name && ransom_renames_.note(event.path, now) >= kManyRansomRenames &&
      looked_at_by_name_.insert(folder).second) {
    SuspiciousFolder suspicious{folder, ransom_renames_.newest(folder), true};
    ransom_renames_.forget(folder);
    return suspicious;
  }
  if (keep_for_later(event.path, now) || !counts(event.path, now)) return std::nullopt;
  const bool is_renamed = is_rename || is_ransom_name;
  RecentFiles& recent = is_renamed ? renames_ : changes_;
  const std::size_t many = is_renamed ? kManyRenames : kManyChanges;
  if (recent.note(event.path, now) < many) return std::nullopt;
  later_[folder] = {};
  return SuspiciousFolder{folder, recent.newest(folder)};
}

bool ActivityTracker::looked(const SuspiciousFolder& suspicious, bool is_encrypted, Moment now) {
  const std::filesystem::path& folder = suspicious.folder;
  if (suspicious.is_by_name) looked_at_by_name_.erase(folder);
  if (is_encrypted) {
    later_.erase(folder);
    return alerted_.insert(folder).second;
  }
  if (suspicious.is_by_name) {
    harmless_by_name_.insert(suspicious.files.begin(), suspicious.files.end());
    return false;
  }
  changes_.forget(folder);
  renames_.forget(folder);
  later_[folder].quiet_until = now + kQuiet;
  return false;
}

std::vector<SuspiciousFolder> ActivityTracker::after_quiet(Moment now) {
  std::vector<SuspiciousFolder> suspicious;
  for (auto next = later_.begin(); next != later_.end();) {
    auto& [folder, changes] = *next;
    if (!changes.quiet_until || now < *changes.quiet_until) {
      ++next;
    } else if (changes.files.size() < kManyChanges) {
      next = later_.erase(next);
    } else {
      changes.files.resize(kFilesToCheck);
      suspicious.push_back({folder, {changes.files.begin(), changes.files.end()}});
      changes = {};
      ++next;
    }
  }
  return suspicious;
}

/// In a folder that a program keeps, thousands of files change at every build.
bool ActivityTracker::counts(const std::filesystem::path& file, Moment now) const {
  return !is_kept_by_a_program(file.parent_path(), protected_) || is_named_like_a_document(file) ||
         (last_removal_ && now - *last_removal_ < kAfterRemoval);
}

bool ActivityTracker::keep_for_later(const std::filesystem::path& file, Moment now) {
  const auto later = later_.find(file.parent_path());
  if (later == later_.end()) return false;
  auto& [quiet_until, files] = later->second;
  if (quiet_until && now >= *quiet_until) return false;
  if (!counts(file, now)) return true;
  std::erase(files, file);
  files.push_front(file);
  if (files.size() > kManyChanges) files.pop_back();
  return true;
}

/// Over weeks, files change in very many folders.
void ActivityTracker::drop_old(Moment now) {
  if (now - dropped_old_at_ < kWindow) return;
  dropped_old_at_ = now;
  for (RecentFiles* files : {&changes_, &renames_, &ransom_renames_}) files->drop_old(now);
}

}  // namespace monitors
