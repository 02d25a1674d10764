#include "platform/linux/folder_trees.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <fstream>
#include <limits>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/stat.h>

#include "platform/mounts.h"

namespace platform {

namespace {

using namespace std::chrono_literals;

constexpr uint32_t kWanted = IN_CREATE | IN_CLOSE_WRITE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE |
                             IN_MOVE_SELF | IN_ONLYDIR | IN_DONT_FOLLOW | IN_EXCL_UNLINK;
/// The disk's clock is behind ours by up to a tick, and we by the time that it takes to wake up.
constexpr auto kClockSlack = 100ms;
/// Whoever was told of a file may come for it this much later, and not find it once its folder was renamed.
constexpr auto kUntilFetched = 1min;
/// For a Look: whatever is there is news.
constexpr times::Time kAlways = times::Time::min();

std::string real_place(const std::string& folder) {
  std::error_code failed;
  const auto place = std::filesystem::weakly_canonical(folder, failed);
  return failed ? folder : place.string();
}

/// A file that is gone did not change.
bool changed_since(const std::string& path, times::Time since) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  return facts.ok() && facts->changed >= since;
}

/// A quarter of what the system allows stays for other programs.
std::size_t most_watches() {
  std::size_t most = std::numeric_limits<std::size_t>::max();
  for (const char* limit : {"/proc/sys/fs/inotify/max_user_watches", "/proc/sys/user/max_inotify_watches"}) {
    std::size_t allowed = 0;
    if (std::ifstream(limit) >> allowed) most = std::min(most, allowed - allowed / 4);
  }
  return most;
}

AppError watch_error(int system_error) {
  if (system_error != ENOSPC) return error::io(system_error);
  return {error::Kind::Io, "the system's table of watched folders is full", ENOSPC};
}

}  // namespace

Result<FolderTrees> FolderTrees::open(std::vector<std::filesystem::path> left_out) {
  OpenFile queue(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
  if (queue.number() < 0) return error::io(errno);
  FolderTrees trees(std::move(queue), std::move(left_out));
  trees.most_watches_ = most_watches();
  trees.mounts_ = mounts_of_disks().value_or({});
  return trees;
}

void FolderTrees::set_tops(const Tops& tops) {
  const auto before = std::exchange(tops_, {});
  const std::size_t first = looks_.size();
  looks_.emplace_back();
  for (const auto& [top, since] : tops) {
    const auto known = before.find(top);
    const bool is_new = known == before.end();
    const std::string& place = tops_.emplace(top, is_new ? real_place(top) : known->second).first->second;
    if (since) look_since(place, *since, first);
    else if (is_new) looks_[first].push_back({place, times::now() - kClockSlack, true});
  }
  for (const auto& [top, place] : before) {
    if (!tops_.contains(top)) stop_watching(place);
  }
}

/// A folder that stands in another's place brings its old files, and so does what is mounted below. Without
/// any number nobody had watched yet.
void FolderTrees::look_since(const std::string& top, const ToldUntil& since, std::size_t tree) {
  const auto is_same = [&](const std::string& folder) {
    if (since.folders.empty()) return true;
    const auto known = since.folders.find(folder);
    const Result<files::Facts> facts = files::facts(folder, files::Links::Refuse);
    return known != since.folders.end() && facts.ok() && facts->identity.second == known->second;
  };
  looks_[tree].push_back({top, is_same(top) ? since.moment : kAlways});
  for (const std::string& mount : mounts_) {
    if (mount != top && lies_in(mount, top) && !is_same(mount)) look_at(mount, kAlways);
  }
}

bool FolderTrees::is_top(const std::string& folder) const {
  return std::ranges::any_of(tops_, [&](const auto& top) { return top.second == folder; });
}

void FolderTrees::forget_watch(int watch) {
  ::inotify_rm_watch(queue_.number(), watch);
  folders_.forget(watch);
}

void FolderTrees::forget_tree(const std::string& folder) {
  for (const int watch : folders_.within(folder)) forget_watch(watch);
}

/// What lies in another top stays.
void FolderTrees::stop_watching(const std::string& folder) {
  const auto is_wanted = [&](const std::string& path) {
    return std::ranges::any_of(tops_, [&](const auto& top) { return lies_in(path, top.second); });
  };
  for (const int watch : folders_.within(folder)) {
    if (!is_wanted(*folders_.folder_of(watch))) forget_watch(watch);
  }
  for (Tree& tree : looks_) std::erase_if(tree, [&](const Look& look) { return !is_wanted(look.folder); });
  std::erase_if(failures_, [&](const auto& failure) { return !is_wanted(failure.first); });
  std::erase_if(numbers_, [&](const auto& number) { return !is_wanted(number.first); });
}

void FolderTrees::wait(const OpenFile& wake_up, std::chrono::milliseconds longest) {
  pollfd sources[] = {{queue_.number(), POLLIN, 0}, {wake_up.number(), POLLIN, 0}};
  if (::poll(sources, std::size(sources), 0) != 0) return;
  ::poll(sources, std::size(sources), static_cast<int>(longest.count()));
  if (looks_.empty()) settled_ = times::now() - kClockSlack;  // nothing happened until now
}

void FolderTrees::read_queue() {
  alignas(inotify_event) char buffer[64 * 1024];
  constexpr ssize_t kLongestEvent = sizeof(inotify_event) + NAME_MAX + 1;
  constexpr int kMostReads = 64;  // then somebody else has a turn
  for (int reads = 0; reads < kMostReads; ++reads) {
    const times::Time before = times::now();
    const ssize_t size = ::read(queue_.number(), buffer, sizeof buffer);
    for (const char* next = buffer; next < buffer + size;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(next);
      handle(event);
      next += sizeof event + event.len;
    }
    // There was room for more, so that was all. What has come since waits for the next gulp.
    if (size + kLongestEvent <= static_cast<ssize_t>(sizeof buffer)) {
      if (looks_.empty()) settled_ = before - kClockSlack;
      break;
    }
  }
  end_gulp();
}

void FolderTrees::handle(const inotify_event& event) {
  if ((event.mask & IN_Q_OVERFLOW) != 0) return look_everywhere();
  const std::string* const folder = folders_.folder_of(event.wd);
  if (folder == nullptr) return;
  if ((event.mask & IN_IGNORED) != 0) return folders_.forget(event.wd);
  if ((event.mask & IN_MOVE_SELF) != 0) {
    // Any other folder's move was told by the one above it.
    if (is_top(*folder)) forget_tree(std::string(*folder));
    return;
  }
  if (event.len == 0) return;
  const std::string path = *folder + '/' + event.name;
  if ((event.mask & IN_ISDIR) != 0) handle_folder(event, path);
  else handle_file(event, path);
}

void FolderTrees::handle_folder(const inotify_event& event, const std::string& path) {
  if ((event.mask & IN_MOVED_FROM) != 0) {
    departed_[event.cookie] = {path, true};
  } else if ((event.mask & IN_CREATE) != 0) {
    look_at(path, kAlways);
  } else if ((event.mask & IN_MOVED_TO) != 0) {
    const auto departed = departed_.extract(event.cookie);
    if (departed) folder_renamed(departed.mapped().path, path);
    else look_at(path, kAlways);
  }
}

void FolderTrees::folder_renamed(const std::string& from, const std::string& to) {
  events_.push_back({FileEventKind::FolderRenamed, to, from});
  const bool is_news_to_somebody = std::ranges::any_of(
      tops_, [&](const auto& top) { return lies_in(to, top.second) && !lies_in(from, top.second); });
  if (is_news_to_somebody || !folders_.has(from)) {
    forget_tree(from);
    return look_at(to, kAlways);
  }
  folders_.rename(from, to);
  // What came a moment ago was told, or looked for, under the old name.
  look_at(to, settled_ - kUntilFetched);
}

void FolderTrees::handle_file(const inotify_event& event, const std::string& path) {
  if ((event.mask & IN_CREATE) != 0) {
    open_files_.insert(path);
    just_opened_.push_back(path);
  } else if ((event.mask & IN_CLOSE_WRITE) != 0) {
    tell(open_files_.erase(path) != 0 ? FileEventKind::Created : FileEventKind::Written, path);
  } else if ((event.mask & IN_MOVED_FROM) != 0) {
    open_files_.erase(path);
    departed_[event.cookie] = {path};
    tell(FileEventKind::RenamedFrom, path);
  } else if ((event.mask & IN_MOVED_TO) != 0) {
    tell(departed_.erase(event.cookie) != 0 ? FileEventKind::RenamedTo : FileEventKind::MovedIn, path);
  } else if ((event.mask & IN_DELETE) != 0) {
    open_files_.erase(path);
    tell(FileEventKind::Removed, path);
  }
}

void FolderTrees::end_gulp() {
  for (const auto& [number, departed] : std::exchange(departed_, {})) {
    if (departed.is_folder) forget_tree(departed.path);
  }
  tell_linked_files();
}

/// A further name of an older file is whole already: nobody will close it. Links and pipes are nobody's news.
void FolderTrees::tell_linked_files() {
  for (const std::string& path : std::exchange(just_opened_, {})) {
    if (!open_files_.contains(path)) continue;
    struct stat found {};
    const bool is_file = ::lstat(path.c_str(), &found) == 0 && S_ISREG(found.st_mode);
    if (is_file && found.st_nlink == 1) continue;
    open_files_.erase(path);
    if (is_file) tell(FileEventKind::Created, path);
  }
}

/// The system dropped events. Whatever changed since all was well is told again, once everything has been
/// looked through that waits for it already.
void FolderTrees::look_everywhere() {
  Tree everything;
  for (const auto& [top, place] : tops_) everything.push_back({place, settled_});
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
  if (!before.ok() || is_left_out(look.folder, *before)) return;
  const int watch = add_watch(look.folder);
  if (watch < 0) return failed(look, errno);
  const bool is_new = folders_.add(watch, look.folder);
  if (is_top(look.folder) || mounts_.contains(look.folder)) numbers_[look.folder] = before->identity.second;
  if (!is_new && look.since == kAlways) return;  // its watch has told everything
  std::error_code failed;
  std::filesystem::directory_iterator next(look.folder, failed);
  if (failed) return forget_watch(watch);

  const bool has_changed = changed_since(look.folder, look.since);
  const bool may_just_have_come = has_changed && look.is_in_changed;
  if (is_new && (look.is_in_watched || may_just_have_come)) look.since = kAlways;
  for (const std::filesystem::directory_iterator end; !failed && next != end; next.increment(failed)) {
    if (next->is_symlink(failed)) continue;
    const std::string& path = next->path().native();
    if (next->is_directory(failed)) {
      rest.push_back({path, look.since, look.is_first, !is_new, has_changed});
    } else if (!next->is_regular_file(failed)) {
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
  if (system_error == EACCES && !is_top(look.folder)) return;
  for (const auto& [top, place] : tops_) {
    if (!lies_in(look.folder, place)) continue;
    failures_.try_emplace(place, Failure{look.folder, watch_error(system_error),
                                         look.since == kAlways ? settled_ : look.since});
  }
}

void FolderTrees::retry() {
  if (is_looking()) return;
  most_watches_ = most_watches();
  for (auto next = failures_.begin(); next != failures_.end();) {
    const auto& [top, failure] = *next;
    const bool is_watched = add_watch(failure.folder) >= 0;
    if (!is_watched && errno == failure.error.system_error) {
      ++next;
      continue;
    }
    look_at(top, failure.since);
    next = failures_.erase(next);
  }
  look_for_other_folders();
  // Whoever keeps a new file open for long does not keep it from being seen.
  for (const std::string& path : std::exchange(open_files_, {})) tell(FileEventKind::Created, path);
}

/// The system tells a folder's number when it is watched again by its name. Two tops may be one folder.
bool FolderTrees::is_watched(const std::string& folder) const {
  const std::string* const known = folders_.folder_of(add_watch(folder));
  return known != nullptr && (*known == folder || is_top(*known));
}

/// Nobody is told when the folder above a top gets another name, when a link leads elsewhere, or when a disk
/// is mounted over a folder or taken away again.
void FolderTrees::look_for_other_folders() {
  for (auto& [top, place] : tops_) {
    if (failures_.contains(place)) continue;
    const std::string before = std::exchange(place, real_place(top));
    if (place == before && is_watched(place)) continue;
    if (place == before) forget_tree(place);
    else stop_watching(before);
    look_at(place, kAlways);
  }
  const std::set<std::string> before = std::exchange(mounts_, mounts_of_disks().value_or(mounts_));
  std::set<std::string> changed;
  std::ranges::set_symmetric_difference(before, mounts_, std::inserter(changed, changed.end()));
  for (const std::string& mount : changed) {
    if (!is_top(mount)) numbers_.erase(mount);
    const bool is_ours =
        std::ranges::any_of(tops_, [&](const auto& top) { return lies_in(mount, top.second); });
    if (!is_ours || is_top(mount) || is_watched(mount)) continue;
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
