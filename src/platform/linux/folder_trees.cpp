#include "platform/linux/folder_trees.h"

#include <algorithm>
#include <climits>
#include <fcntl.h>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/stat.h>

#include "platform/accounts.h"

namespace platform {

namespace {

using namespace std::chrono_literals;

/// The disk's clock is behind ours by up to a tick.
constexpr auto kClockSlack = 100ms;

/// Whoever makes events faster than they are read must not keep folders from being looked through.
constexpr auto kLongestGulp = 50ms;

/// The same in bytes of paths. Those that another account makes may be the longest that there are.
constexpr std::size_t kLargestGulp = 4 * 1024 * 1024;

}  // namespace

FolderTrees::FolderTrees(OpenFile queue, std::filesystem::path top,
                         std::vector<std::filesystem::path> left_out, Reach reach)
    : top_(std::move(top)),
      left_out_(std::move(left_out)),
      folders_(std::move(queue)),
      reach_(reach),
      mount_table_(::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC)) {
  take_mounts();
}

Result<FolderTrees> FolderTrees::open(std::filesystem::path top, std::vector<std::filesystem::path> left_out,
                                      Reach reach) {
  OpenFile queue = TRY(files::opened(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC)));
  return FolderTrees(std::move(queue), std::move(top), std::move(left_out), reach);
}

void FolderTrees::watch(const std::optional<ToldUntil>& since, times::Time asked_at) {
  const bool is_first = place_.empty();
  if (is_first) place_ = find_place();
  if (!reaches(place_)) return;
  Tree& first = looks_.trees.emplace_back();
  if (since) look_since(*since, first);
  else if (is_first) first.push_back({place_, asked_at - kClockSlack, true});
}

/// Links on another computer are followed, too, where one may wait for it.
std::string FolderTrees::find_place() const {
  const std::filesystem::path place = real_place(top_);
  if (reach_ == Reach::Here || !is_real_place_distant(place)) return place;
  std::error_code unreadable;
  const std::filesystem::path real = std::filesystem::weakly_canonical(place, unreadable);
  return unreadable ? place : real;
}

bool FolderTrees::forget_watch(int watch) {
  ::inotify_rm_watch(folders_.queue(), watch);
  for (Looks* looks : {&looks_, &looks_at_others_}) {
    if (looks->current && looks->current->folder.watch == watch) looks->current.reset();
  }
  return folders_.forget(watch);
}

void FolderTrees::forget_tree(const std::string& folder) {
  for (const int watch : folders_.within(folder)) forget_watch(watch);
}

void FolderTrees::forget_everything() {
  forget_tree("");
  looks_ = {};
  looks_at_others_ = {};
  looks_after_renaming_.clear();
  others_to_find_.clear();
  failure_.reset();
  numbers_.clear();
  closed_to_us_.clear();
}

void FolderTrees::wait(const OpenFile& wake_up, std::chrono::milliseconds longest) {
  pollfd sources[] = {
      {folders_.queue(), POLLIN, 0}, {wake_up.number(), POLLIN, 0}, {mount_table_.number(), POLLPRI, 0}};
  ::poll(sources, std::size(sources), static_cast<int>(longest.count()));
}

bool FolderTrees::read_queue() {
  alignas(inotify_event) char buffer[64 * 1024];
  constexpr ssize_t kLongestEvent = sizeof(inotify_event) + NAME_MAX + 1;
  const auto end = std::chrono::steady_clock::now() + kLongestGulp;
  bool is_all = false;
  gulp_size_ = 0;
  while (!is_all && gulp_size_ < kLargestGulp && std::chrono::steady_clock::now() < end) {
    const times::Time before = times::now();
    const ssize_t size = ::read(folders_.queue(), buffer, sizeof buffer);
    for (const char* next = buffer; next < buffer + size;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(next);
      handle(event);
      next += sizeof event + event.len;
    }
    // There was room for more, so that was all. What has come since waits for the next gulp.
    is_all = size + kLongestEvent <= static_cast<ssize_t>(sizeof buffer);
    if (is_all && !is_looking() && renamed_.empty()) settled_ = before - kClockSlack;
  }
  if (is_all) names_.all_events_read();
  end_gulp();
  return is_all;
}

void FolderTrees::handle(const inotify_event& event) {
  if ((event.mask & IN_Q_OVERFLOW) != 0) return look_everywhere();
  const std::optional<std::string> folder = folders_.folder_of(event.wd);
  if (!folder) return;
  if ((event.mask & IN_IGNORED) != 0 && forget_watch(event.wd))
    failed({.folder = *folder, .since = settled_}, kTooManyOfOthers);
  // Any other folder's move was told by the one above it.
  if ((event.mask & IN_MOVE_SELF) != 0 && *folder == place_) forget_tree(*folder);
  if (event.len == 0) return;
  const std::string path = *folder + '/' + event.name;
  // Nobody can open that. Another account can make such folders by moving them into each other, and with all
  // their paths the events would fill the memory.
  if (folder->size() >= PATH_MAX) return static_cast<void>(forget_watch(event.wd));
  if (is_out_of_reach(path)) return;
  gulp_size_ += path.size();
  if ((event.mask & IN_ISDIR) != 0) handle_folder(event, path);
  else handle_file(event, path);
}

bool FolderTrees::is_out_of_reach(const std::string& path) {
  const bool is_too_long = path.size() >= PATH_MAX;
  any_out_of_reach_ = any_out_of_reach_ || is_too_long;
  return is_too_long;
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
  const bool may_come_in_reach = any_out_of_reach_ && to.size() < from.size();
  if (may_come_in_reach || !folders_.has(from)) {
    forget_tree(from);
    look_at(to, kAlways);
    return;
  }
  folders_.rename(from, to);
  for (Looks* looks : {&looks_, &looks_at_others_}) {
    if (looks->current && files::lies_in(looks->current->look.folder, from))
      looks->current->look.folder.replace(0, from.size(), to);
  }
  renamed_.insert(to);
}

void FolderTrees::handle_file(const inotify_event& event, const std::string& path) {
  if ((event.mask & IN_CREATE) != 0) {
    open_files_[path] = names_.add(event.wd, event.name);
    keep_untold(settled_);
    just_opened_.push_back(path);
  } else if ((event.mask & IN_CLOSE_WRITE) != 0) {
    if (const auto created = open_files_.extract(path)) tell(FileEventKind::Created, path, created.mapped());
    else tell(FileEventKind::Written, path);
  } else if ((event.mask & IN_MOVED_FROM) != 0) {
    open_files_.erase(path);
    departed_[event.cookie] = {path};
    tell(FileEventKind::RenamedFrom, path, false, event.cookie);
  } else if ((event.mask & IN_MOVED_TO) != 0) {
    const bool is_renamed = departed_.erase(event.cookie) != 0;
    tell(is_renamed ? FileEventKind::RenamedTo : FileEventKind::MovedIn, path,
         names_.add(event.wd, event.name), event.cookie);
  } else if ((event.mask & IN_DELETE) != 0) {
    open_files_.erase(path);
    tell(FileEventKind::Removed, path);
  }
}

void FolderTrees::end_gulp() {
  for (const auto& [number, departed] : std::exchange(departed_, {})) {
    if (departed.is_folder) forget_tree(departed.path);
  }
  // What came a moment ago was told, or looked for, under the old name. One look is enough, however often
  // somebody renames a folder to and fro.
  for (const std::string& folder : std::exchange(renamed_, {})) {
    if (!looks_after_renaming_.contains(folder) && look_at(folder, settled_ - kUntilFetched))
      looks_after_renaming_.insert(folder);
  }
  tell_linked_files();
  if (!is_looking() && !unwatched() && open_files_.empty()) untold_since_.reset();
}

void FolderTrees::tell(FileEventKind kind, std::string path, bool had_file, uint32_t move) {
  const bool is_there = !removes_name(kind);
  if (is_there && !reaches(path)) return;  // something is mounted there by now
  if (is_there) note_if_closed_to_us(path);
  events_.push_back({.kind = kind, .path = std::move(path), .had_file = had_file, .move = move});
}

void FolderTrees::keep_untold(times::Time since) {
  untold_since_ = std::min(untold_since_.value_or(since), since);
}

/// A further name of an older file is whole already: nobody will close it. Links and pipes are nobody's news.
/// Nor does another account's file wait to be closed while many do: it may make them without ever opening
/// one.
void FolderTrees::tell_linked_files() {
  constexpr std::size_t kMostOpen = 1000;
  for (const std::string& path : std::exchange(just_opened_, {})) {
    if (!open_files_.contains(path) || !reaches(path)) continue;
    struct stat found {};
    const bool is_file = ::lstat(path.c_str(), &found) == 0 && S_ISREG(found.st_mode);
    const bool may_wait = open_files_.size() <= kMostOpen || !is_another_accounts(found.st_uid);
    if (is_file && found.st_nlink == 1 && may_wait) continue;
    open_files_.erase(path);
    if (is_file) tell(FileEventKind::Created, path);
  }
}

}  // namespace platform
