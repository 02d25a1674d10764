#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

#include "platform/accounts.h"
#include "platform/linux/folder_trees.h"
#include "platform/unreadable_programs.h"

/// What FolderTrees tries again every few seconds, because no event tells of it.
namespace platform {

void FolderTrees::retry() {
  if (!looks_.trees.empty()) return;
  most_watches_ = most_watches();
  if (std::exchange(has_missed_events_, false)) forget_gone_folders();
  retry_what_failed();
  look_for_another_top();
  // Whoever keeps a new file open for long does not keep it from being seen.
  for (const auto& [path, had_file] : std::exchange(open_files_, {}))
    tell(FileEventKind::Created, path, had_file);
  look_at_what_was_closed();
}

void FolderTrees::retry_what_failed() {
  if (!failure_) return;
  const Result<Entered> entered = enter(failure_->folder);
  if (!entered.ok() && entered.error().system_error == failure_->error.system_error) return;
  // The look at everything there watches it again, unless other folders take its room before.
  if (entered.ok() && !folders_.folder_of(entered->watch)) forget_watch(entered->watch);
  look_at(place_, failure_->since);
  failure_.reset();
}

/// The system dropped events, which may have told that folders are gone. Their watches are, too, and others
/// need the room.
void FolderTrees::forget_gone_folders() {
  for (const int watch : folders_.within("")) {
    const std::string folder = folders_.folder_of(watch).value_or("");
    if (!reaches(folder) || !files::exists(folder)) forget_watch(watch);
  }
}

bool FolderTrees::note_if_closed_to_us(const std::string& path) {
  constexpr std::size_t kMost = 10'000;
  constexpr int kItself = AT_EACCESS | AT_SYMLINK_NOFOLLOW;
  if (::faccessat(AT_FDCWD, path.c_str(), R_OK, kItself) == 0 || errno != EACCES) return false;
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  // Whoever scans a program of the person's can read it in any case.
  if (facts.ok() && is_unreadable_program(*facts)) return false;
  auto& closed = closed_to_us_[!facts.ok() || is_another_accounts(facts->owner)];
  if (closed.size() < kMost) closed.insert(path);
  return true;
}

/// What was unpacked or copied with an administrator's rights is often given to the person only afterwards.
void FolderTrees::look_at_what_was_closed() {
  for (const auto& [is_others, paths] : std::exchange(closed_to_us_, {})) {
    for (const std::string& path : paths) {
      if (reaches(path) && !note_if_closed_to_us(path)) look_at_opened(path);
    }
  }
}

void FolderTrees::look_at_opened(const std::string& path) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  if (!facts.ok()) return;
  if (facts->is_regular) tell_found(path, FileEventKind::Created);
  else look_at(path, kAlways);
}

/// The system tells a folder's number when it is watched again by its name. Nobody is told when the folder
/// above the top gets another name, or when a link leads elsewhere.
void FolderTrees::look_for_another_top() {
  if (failure_ && failure_->folder == place_) return;  // it has no watch anyway
  const std::string before = std::exchange(place_, find_place());
  const auto is_watched = [&] {
    const Result<Entered> entered = enter(place_);
    return entered.ok() && folders_.folder_of(entered->watch) == place_;
  };
  if (place_ == before && is_watched()) return;
  forget_everything();
  look_at(place_, kAlways);
}

/// For whoever watches elsewhere, all mounts but the top are others'.
void FolderTrees::take_mounts() {
  known_mounts_ = current_mounts();
  mounts_ = mount_points(*known_mounts_);
  if (reach_ == Reach::Elsewhere) mounts_.elsewhere.merge(mounts_.here);
}

void FolderTrees::follow_mounts() {
  if (!looks_.trees.empty() || current_mounts() == known_mounts_) return;
  const MountPoints before = mounts_;
  take_mounts();
  look_for_another_top();
  std::set<std::string> changed;
  for (const auto mounts : {&MountPoints::here, &MountPoints::elsewhere})
    std::ranges::set_symmetric_difference(before.*mounts, mounts_.*mounts,
                                          std::inserter(changed, changed.end()));
  for (const std::string& mount : changed) {
    if (mount == place_) continue;
    numbers_.erase(mount);
    if (!files::lies_in(mount, place_)) continue;
    // A first look may have come by already, and have taken what is mounted for old news.
    forget_tree(mount);
    if (!mounts_.elsewhere.contains(mount)) look_at(mount, kAlways);
  }
}

}  // namespace platform
