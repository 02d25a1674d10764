#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <fstream>
#include <limits>
#include <sys/inotify.h>
#include <unistd.h>

#include "platform/linux/folder_trees.h"
#include "platform/unreadable_programs.h"

/// How FolderTrees looks through folders: at first, and wherever no event tells what happened.
namespace platform {

namespace {

constexpr uint32_t kWanted = IN_CREATE | IN_CLOSE_WRITE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE |
                             IN_MOVE_SELF | IN_ONLYDIR | IN_DONT_FOLLOW | IN_EXCL_UNLINK;

/// We may miss a change by this much, though all before a moment seems told: whoever writes a file may close
/// it later, or stand still in between on a busy computer, and what is written below a new mount is hidden
/// from us before retry() knows of it.
constexpr auto kToldLater = std::chrono::seconds(20);

/// A file that is gone did not change.
bool changed_since(const std::string& path, times::Time since) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  return facts.ok() && facts->changed >= since;
}

/// Whoever scans a program of the person's can read it in any case.
bool is_closed_to_us(const std::string& path) {
  constexpr int kItself = AT_EACCESS | AT_SYMLINK_NOFOLLOW;
  if (::faccessat(AT_FDCWD, path.c_str(), R_OK, kItself) == 0 || errno != EACCES) return false;
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  return !facts.ok() || !is_unreadable_program(*facts);
}

AppError watch_error(int system_error) {
  if (system_error != ENOSPC) return error::io(system_error);
  return {error::Kind::Io, "the system's table of watched folders is full", ENOSPC};
}

}  // namespace

std::size_t FolderTrees::most_watches() {
  std::size_t most = std::numeric_limits<std::size_t>::max();
  for (const char* limit : {"/proc/sys/fs/inotify/max_user_watches", "/proc/sys/user/max_inotify_watches"}) {
    std::size_t allowed = 0;
    if (std::ifstream(limit) >> allowed) most = std::min(most, allowed - allowed / 4);
  }
  return most;
}

/// A folder that stands in another's place brings its old files, and so does what is mounted below by now, or
/// was then and hid them.
void FolderTrees::look_since(const std::string& top, const ToldUntil& since, std::size_t tree) {
  const auto is_same = [&](const std::string& folder) {
    const auto known = since.folders.find(folder);
    const Result<files::Facts> facts = files::facts(folder, files::Links::Refuse);
    return known != since.folders.end() && facts.ok() && facts->identity.second == known->second;
  };
  looks_[tree].push_back({top, is_same(top) ? since.moment - kToldLater : kAlways});
  const auto may_be_silent = [&](const std::string& folder) {
    return std::ranges::any_of(mounts_.without_disk,
                               [&](const std::string& mount) { return files::lies_in(folder, mount); });
  };
  std::set<std::string> mounts = mounts_.with_disk;
  for (const auto& [folder, number] : since.folders) {
    if (!may_be_silent(folder)) mounts.insert(folder);
  }
  for (const std::string& mount : mounts) {
    if (mount != top && files::lies_in(mount, top) && !is_same(mount)) look_at(mount, kAlways);
  }
}

/// The system dropped events. Whatever changed since all was well is told again, once everything has been
/// looked through that waits for it already. A top without a watch stands in another's place by then, and all
/// that it brought is news.
void FolderTrees::look_everywhere() {
  Tree everything;
  for (const auto& [top, place] : tops_) {
    if (is_silent(place)) continue;
    everything.push_back({.folder = place, .since = settled_ - kToldLater, .is_in_watched = true});
  }
  if (looks_.empty() || looks_.front() != everything) looks_.insert(looks_.begin(), std::move(everything));
}

void FolderTrees::look_on(std::chrono::nanoseconds longest) {
  const auto end = std::chrono::steady_clock::now() + longest;
  while (!looks_.empty()) {
    Tree& tree = looks_.back();
    if (!tree.empty()) {
      Look look = std::move(tree.front());
      tree.pop_front();
      look_through(std::move(look), tree);
    }
    if (tree.empty()) looks_.pop_back();
    if (std::chrono::steady_clock::now() >= end) return;
  }
}

bool FolderTrees::is_left_out(const std::string& folder, const files::Facts& facts) const {
  return std::ranges::any_of(left_out_, [&](const std::filesystem::path& left_out) {
    if (!folder.ends_with(left_out.filename().native())) return false;
    const Result<files::Facts> found = files::facts(left_out);
    return found.ok() && found->identity == facts.identity;
  });
}

int FolderTrees::add_watch(const std::string& folder) const {
  if (folders_.count() >= most_watches_ && !folders_.has(folder)) {
    errno = ENOSPC;
    return -1;
  }
  return ::inotify_add_watch(queue_.number(), folder.c_str(), kWanted);
}

/// What can't be entered because it has another name by now is found unwatched below that name.
void FolderTrees::look_through(Look look, Tree& rest) {
  const Result<files::Facts> before = files::facts(look.folder, files::Links::Refuse);
  if (!before.ok()) return failed(look, before.error().system_error);
  if (is_left_out(look.folder, *before)) return;
  const int watch = add_watch(look.folder);
  if (watch < 0) return failed(look, errno);
  const bool is_new = folders_.add(watch, look.folder);
  if (is_top(look.folder) || mounts_.with_disk.contains(look.folder))
    numbers_[look.folder] = before->identity.second;
  if (!is_new && look.since == kAlways) return;  // its watch has told everything
  std::error_code failure;
  std::filesystem::directory_iterator next(look.folder, failure);
  if (failure) {
    forget_watch(watch);
    return failed(look, failure.value());
  }

  const bool has_changed = changed_since(look.folder, look.since);
  const bool may_just_have_come = has_changed && look.is_in_changed;
  if (is_new && (look.is_in_watched || may_just_have_come)) look.since = kAlways;
  for (const std::filesystem::directory_iterator end; !failure && next != end; next.increment(failure)) {
    if (next->is_symlink(failure)) continue;
    const std::string& path = next->path().native();
    if (next->is_directory(failure)) {
      // One that answers no more would keep everything else from being watched. Scans leave them out, too.
      if (mounts_.without_disk.contains(path)) continue;
      rest.push_back({path, look.since, look.is_first, !is_new, has_changed});
    } else if (!next->is_regular_file(failure)) {
      continue;
    } else if (look.since == kAlways) {
      tell_found(path, FileEventKind::Created);
    } else if ((has_changed || !look.is_first) && changed_since(path, look.since)) {
      tell_found(path, FileEventKind::Written);
    }
  }
}

/// What happened to it of late was no event, because nobody watched or the system dropped it.
void FolderTrees::tell_found(const std::string& path, FileEventKind kind) {
  tell(changed_since(path, times::now() - kUntilFetched) ? kind : FileEventKind::Found, path);
}

void FolderTrees::failed(const Look& look, int system_error) {
  // It is gone or no folder any more; or it is somebody else's, whose files we could not read either.
  if (system_error == ENOENT || system_error == ENOTDIR || system_error == ELOOP) return;
  if (system_error == EACCES && !is_top(look.folder)) return note_if_closed_to_us(look.folder);
  const times::Time since = look.since == kAlways ? settled_ : look.since;
  keep_untold(since);
  for (const auto& [top, place] : tops_) {
    if (!files::lies_in(look.folder, place)) continue;
    // Below a watched top, a folder without a watch is news as a whole anyway.
    const times::Time look_since = look.folder == place ? look.since : since;
    failures_.try_emplace(place, Failure{look.folder, watch_error(system_error), look_since});
  }
}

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

/// Those on other computers may answer no more, and later again.
void FolderTrees::look_for_silent_tops() {
  for (auto& [top, place] : tops_) {
    const bool was_silent = is_silent(place);
    const bool is_elsewhere = std::ranges::any_of(
        mounts_.without_disk, [&](const std::string& mount) { return files::lies_in(place, mount); });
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
  if (is_looking()) return;
  most_watches_ = most_watches();
  const MountPoints before = std::exchange(mounts_, mount_points().value_or(mounts_));
  look_for_silent_tops();
  for (auto next = failures_.begin(); next != failures_.end();) {
    const auto& [top, failure] = *next;
    const auto still_fails = [&] {
      return add_watch(failure.folder) < 0 && errno == failure.error.system_error;
    };
    if (is_silent(top) || still_fails()) {
      ++next;
      continue;
    }
    look_at(top, failure.since);
    next = failures_.erase(next);
  }
  look_for_other_folders(before.with_disk);
  // Whoever keeps a new file open for long does not keep it from being seen.
  for (const std::string& path : std::exchange(open_files_, {})) tell(FileEventKind::Created, path);
  look_at_what_was_closed();
}

void FolderTrees::note_if_closed_to_us(const std::string& path) {
  constexpr std::size_t kMost = 10'000;
  if (is_closed_to_us(path) && closed_to_us_.size() < kMost) closed_to_us_.insert(path);
}

/// What was unpacked or copied with an administrator's rights is often given to the person only afterwards.
void FolderTrees::look_at_what_was_closed() {
  for (const std::string& path : std::exchange(closed_to_us_, {})) {
    const bool may_hang = std::ranges::any_of(failures_, [&](const auto& failure) {
      return is_silent(failure.first) && files::lies_in(path, failure.first);
    });
    if (may_hang) closed_to_us_.insert(path);
    else note_if_closed_to_us(path);
    if (closed_to_us_.contains(path)) continue;
    const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
    if (!facts.ok()) continue;
    if (facts->is_regular) tell_found(path, FileEventKind::Created);
    else look_at(path, kAlways);
  }
}

/// The system tells a folder's number when it is watched again by its name. Two tops may be one folder.
bool FolderTrees::is_watched(const std::string& folder) const {
  const std::string* const known = folders_.folder_of(add_watch(folder));
  return known != nullptr && (*known == folder || is_top(*known));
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
  std::ranges::set_symmetric_difference(mounts_before, mounts_.with_disk,
                                        std::inserter(changed, changed.end()));
  for (const std::string& mount : changed) {
    if (!is_top(mount)) numbers_.erase(mount);
    const bool is_ours =
        std::ranges::any_of(tops_, [&](const auto& top) { return files::lies_in(mount, top.second); });
    // A first look may have come by already, and have taken what is mounted for old news.
    const bool is_new = mounts_.with_disk.contains(mount);
    if (!is_ours || is_top(mount) || (!is_new && is_watched(mount))) continue;
    forget_tree(mount);
    look_at(mount, kAlways);
  }
}

std::vector<UnwatchedFolder> FolderTrees::unwatched() const {
  std::vector<UnwatchedFolder> folders;
  for (const auto& [top, failure] : failures_) folders.push_back({failure.folder, failure.error});
  return folders;
}

}  // namespace platform
