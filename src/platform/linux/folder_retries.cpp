#include <algorithm>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <unistd.h>

#include "platform/accounts.h"
#include "platform/linux/folder_trees.h"
#include "platform/unreadable_programs.h"

/// What FolderTrees tries again every few seconds, because no event tells of it.
namespace platform {

namespace {

/// The nearest folder above whose path the system takes.
std::string without_its_end(const std::string& folder) {
  return folder.substr(0, folder.rfind('/', PATH_MAX - 1));
}

}  // namespace

/// It keeps the watches that it has.
void FolderTrees::found_silent(const std::string& place, times::Time since) {
  const auto known = failures_.find(place);
  if (known != failures_.end()) since = std::min(since, known->second.since);
  keep_untold(since == kAlways ? settled_ : since);
  const AppError error{error::Kind::Io, "the folder does not answer", ETIMEDOUT};
  failures_.insert_or_assign(place, Failure{place, error, since});
}

bool FolderTrees::is_silent(const std::string& place) const {
  const auto failure = failures_.find(place);
  return failure != failures_.end() && failure->second.error.system_error == ETIMEDOUT;
}

bool FolderTrees::is_in_silence(const std::string& path) const {
  return std::ranges::any_of(failures_, [&](const auto& failure) {
    return is_silent(failure.first) && files::lies_in(path, failure.first);
  });
}

/// Those on other computers may answer no more, and later again.
void FolderTrees::look_for_silent_tops() {
  for (auto& [top, place] : tops_) {
    const bool was_silent = is_silent(place);
    const bool is_elsewhere = std::ranges::any_of(
        mounts_.elsewhere, [&](const std::string& mount) { return files::lies_in(place, mount); });
    if (!was_silent && !is_elsewhere) continue;
    const std::optional<std::string> found = places_.find(place);
    if (!found && !was_silent) found_silent(place, settled_);
    if (!found || !was_silent) continue;
    const times::Time since = failures_.extract(place).mapped().since;
    place = *found;
    look_at(place, since);
  }
}

void FolderTrees::retry() {
  if (!looks_.trees.empty()) return;
  most_watches_ = most_watches();
  const MountPoints before = std::exchange(mounts_, mount_points().value_or(mounts_));
  look_for_silent_tops();
  if (std::exchange(has_missed_events_, false)) forget_gone_folders();
  for (auto next = failures_.begin(); next != failures_.end();) {
    const auto& [top, failure] = *next;
    const auto still_fails = [&] {
      if (failure.error.system_error == ENAMETOOLONG) return files::exists(without_its_end(failure.folder));
      const Result<Entered> entered = enter(failure.folder);
      return !entered.ok() && entered.error().system_error == failure.error.system_error;
    };
    if (is_in_silence(failure.folder) || still_fails()) {
      ++next;
      continue;
    }
    look_at(top, failure.since);
    next = failures_.erase(next);
  }
  look_for_other_folders(before.here);
  // Whoever keeps a new file open for long does not keep it from being seen.
  for (const auto& [path, had_file] : std::exchange(open_files_, {})) {
    if (!is_in_silence(path)) tell(FileEventKind::Created, path, had_file);
  }
  look_at_what_was_closed();
}

/// The system dropped events, which may have told that folders are gone. Their watches are, too, and others
/// need the room.
void FolderTrees::forget_gone_folders() {
  for (const int watch : folders_.within("")) {
    const std::string folder = folders_.folder_of(watch).value_or("");
    if (!is_in_silence(folder) && !files::exists(folder)) forget_watch(watch);
  }
}

bool FolderTrees::note_if_closed_to_us(const std::string& path) {
  constexpr std::size_t kMost = 10'000;
  constexpr int kItself = AT_EACCESS | AT_SYMLINK_NOFOLLOW;
  if (is_distant(path) || ::faccessat(AT_FDCWD, path.c_str(), R_OK, kItself) == 0 || errno != EACCES)
    return false;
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
      if (is_in_silence(path)) closed_to_us_[is_others].insert(path);
      else if (!note_if_closed_to_us(path)) look_at_opened(path);
    }
  }
}

void FolderTrees::look_at_opened(const std::string& path) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  if (!facts.ok()) return;
  if (facts->is_regular) tell_found(path, FileEventKind::Created);
  else look_at(path, kAlways);
}

/// The system tells a folder's number when it is watched again by its name. Two tops may be one folder.
bool FolderTrees::is_watched(const std::string& folder) const {
  const Result<Entered> entered = enter(folder);
  const std::optional<std::string> known = entered.ok() ? folders_.folder_of(entered->watch) : std::nullopt;
  return known && (*known == folder || is_top(*known));
}

/// Nobody is told when the folder above a top gets another name, when a link leads elsewhere, or when a disk
/// is mounted over a folder or taken away again.
void FolderTrees::look_for_other_folders(const std::set<std::string>& mounts_before) {
  for (auto& [top, place] : tops_) {
    const auto failure = failures_.find(place);
    if (failure != failures_.end() && failure->second.folder == place) continue;  // it has no watch anyway
    const std::string before = std::exchange(place, real_place(top));
    if (place == before && is_watched(place)) continue;
    if (place == before) forget_tree(place);
    else stop_watching(before);
    look_at(place, kAlways);
  }
  std::set<std::string> changed;
  std::ranges::set_symmetric_difference(mounts_before, mounts_.here,
                                        std::inserter(changed, changed.end()));
  for (const std::string& mount : changed) {
    if (!is_top(mount)) numbers_.erase(mount);
    if (!is_in_top(mount) || is_top(mount) || is_in_silence(mount)) continue;
    // A first look may have come by already, and have taken what is mounted for old news.
    const bool is_new = mounts_.here.contains(mount);
    if (!is_new && is_watched(mount)) continue;
    forget_tree(mount);
    look_at(mount, kAlways);
  }
}

}  // namespace platform
